/** Much that is no modpack fails with the core's modpack error, whose name helps nobody. */
const withoutName = (text: string) => text.replace(/^modpack error: /, '')

/** The codes of errors, by their texts: through the page an error goes as its text. */
const codes = new Map<string, string>()

export function rememberCode(text: string | null, code: string | null | undefined) {
  if (text !== null && code) codes.set(withoutName(text), code)
}

/** What kind of error the native side calls this, where the page may have words of its own for it. */
export const codeOf = (text: string) => codes.get(withoutName(text))

/** What a rejected call says. */
export const errorText = (error: unknown) => withoutName(error instanceof Error ? error.message : String(error))
