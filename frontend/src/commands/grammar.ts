// What a line such as `/instance launch "My pack" --server hub; /world list` means. Lines are typed by the user, but
// the names in them come from packs and worlds of others: within quotes nothing ends a word or a command.
import type { CommandContext } from './context'

export interface Suggestion {
  /** What becomes part of the line. */
  value: string
  label?: string
  hint?: string
}

export interface Argument {
  name: string
  /** By position only; one that is given by name may always be missing. */
  required?: boolean
  /** Given as "--" and its name, with the value after it. */
  flag?: boolean
  description?: string
  suggest?: () => Suggestion[] | Promise<Suggestion[]>
}

export interface Command {
  path: readonly string[]
  /** The heading under which it is listed. */
  group: string
  summary: string
  /** Further words by which it is found. */
  keywords?: string
  args?: readonly Argument[]
  /**
   * Gets the value of an argument by its name; an empty text for one that is missing. Answers what the user is told,
   * if anything, and throws what stands against it.
   */
  run: (get: (name: string) => string, context: CommandContext) => string | void | Promise<string | void>
}

export type CommandTable = readonly Command[]

export interface ParsedLine {
  command: Command
  positional: readonly string[]
  flags: ReadonlyMap<string, string>
}

const lineParts = /"[^"]*"|'[^']*'|[^\s;]+|\s+|;/g

/** The commands of a text, which are apart by ";" or a line's end. */
export function splitLines(text: string) {
  const lines = ['']
  for (const [part] of text.matchAll(lineParts))
    if (part === ';' || (part.trim() === '' && /[\r\n]/.test(part))) lines.push('')
    else lines[lines.length - 1] += part
  return lines.map(line => line.trim()).filter(line => line !== '')
}

/** Without the slash that begins it in the palette. */
export const withoutSlash = (line: string) => line.trimStart().replace(/^\//, '').trim()

/** A quote that is never closed belongs to its word. */
export const tokenize = (text: string) =>
  [...text.matchAll(/"([^"]*)"|'([^']*)'|\S+/g)].map(([word, double, single]) => double ?? single ?? word)

/** A name as one word. Names are found with either kind of quote. */
export const quoted = (name: string) => (/[\s;"']/.test(name) || name === '' ? `"${name.replaceAll('"', "'")}"` : name)

/** The command with the longest path that the words begin with. */
export function matchCommand(words: readonly string[], table: CommandTable) {
  const fits = ({ path }: Command) => path.length <= words.length && path.every((word, at) => word === words[at]!.toLowerCase())
  return table.filter(fits).reduce<Command | undefined>((best, one) => (one.path.length > (best?.path.length ?? 0) ? one : best), undefined)
}

/** Words that begin with "--" without being a flag of the command belong to its values, such as options of Java. */
export function bind(command: Command, words: readonly string[]): ParsedLine {
  const positional: string[] = []
  const flags = new Map<string, string>()
  const rest = words.slice(command.path.length)
  for (let at = 0; at < rest.length; at++) {
    const word = rest[at]!
    if (command.args?.some(({ flag, name }) => flag && word === `--${name}`)) flags.set(word.slice(2), rest[++at] ?? '')
    else positional.push(word)
  }
  return { command, positional, flags }
}

/** Nothing for an empty line, a text for one that names no command. */
export function parseCommandLine(line: string, table: CommandTable): ParsedLine | string | undefined {
  const text = withoutSlash(line)
  if (text === '') return
  const words = tokenize(text)
  const command = matchCommand(words, table)
  return command ? bind(command, words) : `Unknown command: ${text}`
}

export const positionalArguments = ({ args = [] }: Command) => args.filter(argument => !argument.flag)

/** The last argument by position takes all words that are left, so that a name needs no quotes there. */
export function valueOf({ command, positional, flags }: ParsedLine, name: string): string | undefined {
  const places = positionalArguments(command)
  const at = places.findIndex(argument => argument.name === name)
  if (at < 0 || at >= positional.length) return flags.get(name)
  return at === places.length - 1 ? positional.slice(at).join(' ') : positional[at]
}

export function missingArguments(line: ParsedLine) {
  const missing = positionalArguments(line.command).filter(({ name, required }) => required && valueOf(line, name) === undefined)
  return missing.length > 0 ? `Missing: ${missing.map(({ name }) => `<${name}>`).join(' ')}` : undefined
}
