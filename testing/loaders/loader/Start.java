package loader;

import java.io.File;

/** Stands in for a mod loader: starts the game once all that it needs lies in place. */
public class Start {
    public static void main(String[] arguments) throws Exception {
        for (String file : System.getProperty("loader.needs", "").split(File.pathSeparator))
            if (!file.isEmpty() && !new File(file).isFile()) throw new Error("missing: " + file);

        // As real ones do, it finds the game's own jar by the name of the version that is started.
        String ignored = System.getProperty("ignoreList");
        String classPath = System.getProperty("java.class.path");
        if (ignored != null && !classPath.endsWith(File.separator + ignored.substring(ignored.lastIndexOf(',') + 1)))
            throw new Error("the game's jar has another name: " + classPath);

        String jar = Start.class.getProtectionDomain().getCodeSource().getLocation().getPath();
        System.out.println("loader: " + jar.substring(jar.lastIndexOf('/') + 1));
        Class<?> game = Class.forName("net.minecraft.client.main.Main");
        game.getMethod("main", String[].class).invoke(null, (Object) arguments);
    }
}
