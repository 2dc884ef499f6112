package tools;

import java.io.ByteArrayOutputStream;
import java.io.File;
import java.io.IOException;
import java.nio.file.Files;

/** The processor's library. */
public class Parts {
    private final ByteArrayOutputStream bytes = new ByteArrayOutputStream();

    public void add(String file) throws IOException {
        bytes.write(Files.readAllBytes(new File(file).toPath()));
    }

    public void write(String file) throws IOException {
        new File(file).getParentFile().mkdirs();
        Files.write(new File(file).toPath(), bytes.toByteArray());
    }
}
