import {
  bind,
  matchCommand,
  readName,
  splitPartial,
  splitWords,
  unnamedArguments,
  type Argument,
  type Command,
  type CommandTable,
  type Suggestion,
} from './grammar'

export interface Completion {
  suggestions: readonly Suggestion[]
  /** The command that the line names so far, with the argument whose turn it is. */
  signature?: { command: Command; active: Argument | undefined }
}

/** What can follow in a line that begins with a slash. `valuesOf` answers what may stand for an argument. */
export async function completeCommandLine(input: string, table: CommandTable, valuesOf: (argument: Argument) => Promise<readonly Suggestion[]>): Promise<Completion> {
  const [before, partial] = splitPartial(input)
  const words = splitWords(before)
  const command = matchCommand(words, table)
  if (!command) return { suggestions: filterSuggestions(nextWords(words, table), partial) }

  const line = bind(command, words)
  const begun = partial.startsWith('--') ? readName(command, partial) : undefined
  if (partial.startsWith('--') && begun?.value === undefined) {
    const left = (command.args ?? []).filter(({ flag, name }) => flag && !line.named.has(name))
    const names = left.map(({ name, description }) => ({ value: `--${name}`, ...(description && { hint: description }) }))
    return { suggestions: filterSuggestions(names, partial), signature: { command, active: undefined } }
  }
  const last = readName(command, words.at(-1) ?? '')
  const awaited = last?.value === undefined ? last?.argument : undefined
  const active = begun?.argument ?? awaited ?? unnamedArguments(line)[line.positional.length]
  const values = active ? await valuesOf(active).catch(() => []) : []
  const fitting = filterSuggestions(values, begun?.value ?? partial)
  const suggestions = begun ? fitting.map(one => ({ label: one.value, ...one, value: `--${active!.name}=${one.value}` })) : fitting
  return { suggestions, signature: { command, active } }
}

function nextWords(words: readonly string[], table: CommandTable) {
  const offered = new Map<string, Suggestion>()
  for (const { path, summary } of table) {
    const word = path[words.length]
    const follows = words.every((one, at) => one.toLowerCase() === path[at])
    if (!word || !follows || word.includes(':') || offered.has(word)) continue
    offered.set(word, { value: word, hint: path.length === words.length + 1 ? summary : '›' })
  }
  return [...offered.values()]
}

/** Those that begin with the text, then those that have it anywhere. */
export function filterSuggestions(suggestions: readonly Suggestion[], text: string) {
  const bare = (word: string) => word.toLowerCase().replace(/^["']|["']$/g, '')
  const wanted = bare(text)
  const plain = ({ value }: Suggestion) => bare(value)
  const begins = (one: Suggestion) => plain(one).startsWith(wanted)
  const has = (one: Suggestion) => plain(one).includes(wanted) || one.label?.toLowerCase().includes(wanted)
  return [...suggestions.filter(begins), ...suggestions.filter(one => !begins(one) && has(one))]
}

/** The line with a suggestion in place of the word that was being typed. */
export const accept = (input: string, { value }: Suggestion) => `/${splitPartial(input)[0]}${value} `

/** How well a text has the letters in this order: less is better, undefined is not at all. */
export function fuzzyScore(letters: string, text: string) {
  const lower = text.toLowerCase()
  let score = 0
  let next = 0
  let last = -2
  for (const letter of letters) {
    const at = lower.indexOf(letter, next)
    if (at < 0) return
    score += at - next
    if (at === last + 1) score -= 1.6
    if (at === 0 || /\s/.test(lower[at - 1]!)) score -= 1.2
    last = at
    next = at + 1
  }
  return score
}
