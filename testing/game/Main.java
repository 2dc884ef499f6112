package net.minecraft.client.main;

import java.io.BufferedReader;
import java.io.File;
import java.io.IOException;
import java.io.InputStreamReader;
import java.io.PrintStream;
import java.lang.management.ManagementFactory;
import java.net.URL;
import java.util.Collections;

/**
 * Stands in for the game: prints how it was started, one "name: value" a line. Properties make it do more:
 * "game.writes" so many megabytes to each stream, "game.stays" until it is stopped, "game.hangs" even then,
 * "game.code" the exit code. With "game.logs" it keeps a log that names the options of its Java.
 */
public class Main {
    public static void main(String[] arguments) throws IOException, InterruptedException {
        for (String argument : arguments) System.out.println("argument: " + argument);
        for (String name : System.getProperties().stringPropertyNames())
            System.out.println("property: " + name + "=" + System.getProperty(name));
        for (String entry : System.getProperty("java.class.path").split(File.pathSeparator))
            System.out.println("class path: " + entry);
        // Each library holds its coordinate under this name.
        for (URL url : Collections.list(Main.class.getClassLoader().getResources("library.txt")))
            try (BufferedReader reader = new BufferedReader(new InputStreamReader(url.openStream(), "UTF-8"))) {
                System.out.println("library: " + reader.readLine());
            }
        for (String name : System.getenv().keySet()) System.out.println("variable: " + name);
        System.out.println("folder: " + System.getProperty("user.dir"));
        System.out.flush();

        int megabytes = Integer.getInteger("game.writes", 0);
        if (megabytes > 0) {
            System.out.println("flood:");
            Thread errors = new Thread(() -> flood(System.err, 'A', megabytes));
            errors.start();
            flood(System.out, 'a', megabytes);
            errors.join();
        }
        if (Boolean.getBoolean("game.logs")) {
            new File("logs").mkdir();
            try (PrintStream log = new PrintStream("logs/latest.log", "UTF-8")) {
                log.println("[12:00:00] [main/INFO]: Java runs with " + ManagementFactory.getRuntimeMXBean().getInputArguments());
            }
        }
        if (Boolean.getBoolean("game.stays")) {
            Runtime.getRuntime().addShutdownHook(new Thread(() -> {
                System.out.println("saved");
                if (Boolean.getBoolean("game.hangs")) {
                    try {
                        Thread.sleep(Long.MAX_VALUE);
                    } catch (InterruptedException impossible) {
                        throw new AssertionError(impossible);
                    }
                }
            }));
            System.out.println("ready");
            Thread.sleep(Long.MAX_VALUE);
        }
        System.exit(Integer.getInteger("game.code", 0));
    }

    /** Writes the alphabet from {@code first} on, again and again. */
    private static void flood(PrintStream stream, char first, int megabytes) {
        byte[] letters = new byte[26 * 1000];
        for (int i = 0; i < letters.length; ++i) letters[i] = (byte) (first + i % 26);
        for (int i = 0; i < megabytes * 40; ++i) stream.write(letters, 0, letters.length);
        stream.flush();
    }
}
