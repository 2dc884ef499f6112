package net.minecraft.client.main;

import java.io.BufferedReader;
import java.io.IOException;
import java.io.InputStreamReader;
import java.net.URL;
import java.util.Collections;

/** Stands in for the game: prints how it was started, one "name: value" a line. */
public class Main {
    public static void main(String[] arguments) throws IOException, InterruptedException {
        for (String argument : arguments) System.out.println("argument: " + argument);
        for (String name : System.getProperties().stringPropertyNames())
            System.out.println("property: " + name + "=" + System.getProperty(name));
        for (String entry : System.getProperty("java.class.path").split(java.io.File.pathSeparator))
            System.out.println("class path: " + entry);
        // Each library holds its coordinate under this name.
        for (URL url : Collections.list(Main.class.getClassLoader().getResources("library.txt")))
            try (BufferedReader reader = new BufferedReader(new InputStreamReader(url.openStream(), "UTF-8"))) {
                System.out.println("library: " + reader.readLine());
            }
        System.out.println("folder: " + System.getProperty("user.dir"));
        System.out.flush();
        if (Boolean.getBoolean("game.stays")) Thread.sleep(Long.MAX_VALUE);
    }
}
