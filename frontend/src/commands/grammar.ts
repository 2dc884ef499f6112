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
  /** One that is given by name alone may always be missing. */
  required?: boolean
  /** Has no position: it is only given as `--name value` or `--name=value`, as any other may be, too. */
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
  /** The values that were given by their arguments' names. */
  named: ReadonlyMap<string, string>
}

const inQuotes = `(?:--[^\\s;="']+=)?(?:"[^"]*"|'[^']*')`
const lineParts = new RegExp(`${inQuotes}|[^\\s;]+|\\s+|;`, 'g')
const words = new RegExp(`${inQuotes}|\\S+`, 'g')
/** Where the last quote may still be open. */
const typedWords = new RegExp(`${inQuotes}|(?:--[^\\s;="']+=)?["'][^]*$|\\S+`, 'g')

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

/** As they were typed: a word in quotes is never the name of an argument. */
export const splitWords = (text: string) => text.match(words) ?? []

/** The line without its slash, in two: what stands, and the word that is still being typed. */
export function splitPartial(input: string): [string, string] {
  const text = input.trimStart().replace(/^\//, '')
  const last = [...text.matchAll(typedWords)].at(-1)
  const at = last && last.index + last[0].length === text.length ? last.index : text.length
  return [text.slice(0, at), text.slice(at)]
}

/** What a word means. A quote that is never closed belongs to it. */
export const unquoted = (word: string) => word.replace(/^(--[^\s;="']+=)?(["'])([^]*)\2$/, '$1$3')

/** A name as one word. Names are found with either kind of quote. */
export const quoted = (name: string) => (/^--|[\s;"']|^$/.test(name) ? `"${name.replaceAll('"', "'")}"` : name)

/** The command with the longest path that the words begin with. */
export function matchCommand(words: readonly string[], table: CommandTable) {
  const fits = ({ path }: Command) => path.length <= words.length && path.every((word, at) => word === words[at]!.toLowerCase())
  return table.filter(fits).reduce<Command | undefined>((best, one) => (one.path.length > (best?.path.length ?? 0) ? one : best), undefined)
}

/** The argument that a word names, with the value if that follows at once. */
export function readName({ args = [] }: Command, word: string) {
  const [, name, value] = word.match(/^--([^=]+)(?:=([^]*))?$/) ?? []
  const argument = args.find(one => one.name === name)
  return argument && { argument, value }
}

/** Words that begin with "--" without naming an argument of the command belong to its values, such as options of Java. */
export function bind(command: Command, words: readonly string[]): ParsedLine {
  const positional: string[] = []
  const named = new Map<string, string>()
  const rest = words.slice(command.path.length)
  for (let at = 0; at < rest.length; at++) {
    const word = unquoted(rest[at]!)
    const name = rest[at]!.startsWith('--') && readName(command, word)
    if (name) named.set(name.argument.name, name.value ?? unquoted(rest[++at] ?? ''))
    else positional.push(word)
  }
  return { command, positional, named }
}

/** Nothing for an empty line, a text for one that names no command. */
export function parseCommandLine(line: string, table: CommandTable): ParsedLine | string | undefined {
  const text = withoutSlash(line)
  if (text === '') return
  const words = splitWords(text)
  const command = matchCommand(words, table)
  return command ? bind(command, words) : `Unknown command: ${text}`
}

export const positionalArguments = ({ args = [] }: Command) => args.filter(argument => !argument.flag)

/** Those whose values are told by their position in this line. */
export const unnamedArguments = ({ command, named }: ParsedLine) => positionalArguments(command).filter(({ name }) => !named.has(name))

/** The last argument by position takes all words that are left, so that a name needs no quotes there. */
export function valueOf(line: ParsedLine, name: string): string | undefined {
  const { positional, named } = line
  const places = unnamedArguments(line)
  const at = places.findIndex(argument => argument.name === name)
  if (at < 0 || at >= positional.length) return named.get(name)
  return at === places.length - 1 ? positional.slice(at).join(' ') : positional[at]
}

/** An argument that could have been left out, but was given without a value, is missing as well. */
export function missingArguments(line: ParsedLine) {
  const missing = (line.command.args ?? []).filter(({ name, required, flag }) => {
    const value = valueOf(line, name)
    return flag ? value === '' : required && value === undefined
  })
  return missing.length > 0 ? `Missing: ${missing.map(({ name }) => `<${name}>`).join(' ')}` : undefined
}
