package processor;

import tools.Parts;

/** Makes one file out of others, as the installers' programs make a patched game. Works for clients only. */
public class Join {
    public static void main(String[] arguments) throws Exception {
        Parts parts = new Parts();
        for (int i = 0; i + 1 < arguments.length; i += 2) {
            String value = arguments[i + 1];
            switch (arguments[i]) {
                case "--task": System.out.println("task: " + value); break;
                case "--side": if (!value.equals("client")) fail("side: " + value); break;
                case "--sleep": Thread.sleep(Long.parseLong(value)); break;
                case "--expect": if (!value.equals("{SIDE} it's")) fail("literal: " + value); break;
                case "--input": parts.add(value); break;
                case "--output": parts.write(value); break;
                default: fail("argument: " + arguments[i]);
            }
        }
    }

    private static void fail(String reason) {
        System.err.println(reason);
        System.exit(1);
    }
}
