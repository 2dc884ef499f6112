import java.io.DataInputStream;
import java.io.DataOutputStream;
import java.io.File;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.io.PushbackInputStream;
import java.nio.file.Files;
import java.util.zip.GZIPInputStream;
import java.util.zip.GZIPOutputStream;

/**
 * Writes and reads the game's data files as the game does. "write FILE TAG..." makes one, packed when its name ends in
 * "gz"; "print FILE" prints its tags, one a line. A tag is "string NAME=TEXT", "byte NAME=1", likewise "int", "long",
 * "float"; "ints NAME=1,2"; "compound NAME" up to "end"; "list NAME=COUNT" of compounds, each up to "end". Texts use \\u0041.
 */
public class Nbt {
    private static final String[] TYPES = {"end", "byte", "short", "int", "long", "float", "double", "bytes", "string",
        "list", "compound", "ints"};

    public static void main(String[] arguments) throws IOException {
        File file = new File(arguments[1]);
        if (arguments[0].equals("print")) print(file);
        else write(file, arguments);
    }

    private static void write(File file, String[] arguments) throws IOException {
        OutputStream raw = Files.newOutputStream(file.toPath());
        if (file.getName().endsWith("gz")) raw = new GZIPOutputStream(raw);
        try (DataOutputStream out = new DataOutputStream(raw)) {
            out.writeByte(10);
            out.writeUTF("");
            for (int i = 2; i < arguments.length; ++i) writeTag(out, arguments[i]);
            out.writeByte(0);
        }
    }

    private static void writeTag(DataOutputStream out, String tag) throws IOException {
        String type = tag.split(" ")[0];
        int number = java.util.Arrays.asList(TYPES).indexOf(type);
        out.writeByte(number);
        if (number == 0) return;
        String[] rest = tag.substring(type.length() + 1).split("=", 2);
        out.writeUTF(plain(rest[0]));
        String value = rest.length > 1 ? rest[1] : "";
        switch (type) {
            case "byte": out.writeByte(Integer.parseInt(value)); break;
            case "int": out.writeInt(Integer.parseInt(value)); break;
            case "long": out.writeLong(Long.parseLong(value)); break;
            case "float": out.writeFloat(Float.parseFloat(value)); break;
            case "string": out.writeUTF(plain(value)); break;
            case "ints": {
                String[] numbers = value.split(",");
                out.writeInt(numbers.length);
                for (String one : numbers) out.writeInt(Integer.parseInt(one));
                break;
            }
            case "list": out.writeByte(10); out.writeInt(Integer.parseInt(value)); break;
        }
    }

    private static void print(File file) throws IOException {
        PushbackInputStream raw = new PushbackInputStream(Files.newInputStream(file.toPath()), 1);
        int first = raw.read();
        raw.unread(first);
        InputStream unpacked = first == 0x1F ? new GZIPInputStream(raw) : raw;
        try (DataInputStream in = new DataInputStream(unpacked)) {
            if (in.readByte() != 10 || !in.readUTF().isEmpty()) throw new IOException("no root compound");
            printCompound(in);
            if (in.read() >= 0) throw new IOException("more after the end");
        }
    }

    private static void printCompound(DataInputStream in) throws IOException {
        for (int type; (type = in.readByte()) != 0;) {
            String start = TYPES[type] + " " + escaped(in.readUTF());
            switch (TYPES[type]) {
                case "byte": System.out.println(start + "=" + in.readByte()); break;
                case "int": System.out.println(start + "=" + in.readInt()); break;
                case "long": System.out.println(start + "=" + in.readLong()); break;
                case "string": System.out.println(start + "=" + escaped(in.readUTF())); break;
                case "compound": System.out.println(start); printCompound(in); break;
                case "list": {
                    in.readByte();
                    int count = in.readInt();
                    System.out.println(start + "=" + count);
                    for (int i = 0; i < count; ++i) printCompound(in);
                    break;
                }
                default: throw new IOException("not known here: " + start);
            }
        }
        System.out.println("end");
    }

    private static String plain(String text) {
        StringBuilder out = new StringBuilder();
        for (int i = 0; i < text.length(); ++i) {
            if (!text.startsWith("\\u", i)) {
                out.append(text.charAt(i));
                continue;
            }
            out.append((char) Integer.parseInt(text.substring(i + 2, i + 6), 16));
            i += 5;
        }
        return out.toString();
    }

    private static String escaped(String text) {
        StringBuilder out = new StringBuilder();
        for (char c : text.toCharArray()) out.append(c >= ' ' && c < 127 ? "" + c : String.format("\\u%04x", (int) c));
        return out.toString();
    }
}
