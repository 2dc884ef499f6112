// What the palette lists, and the lines that the user has pinned there.
import { recall, remember } from '../state/remember'
import {
  missingArguments,
  parseCommandLine,
  positionalArguments,
  withoutSlash,
  type Argument,
  type Command,
  type CommandTable,
  type Suggestion,
} from './grammar'
import { filterSuggestions, fuzzyScore } from './completion'

export interface Row {
  group: string
  /** Whose picture it has: a pinned line has that of its command. */
  kind: string
  label: string
  /** Whether the label is a line as it was typed. */
  typed?: boolean
  hint?: string
  /** What choosing it runs, or begins where something is missing. */
  line: string
  needsArguments: boolean
  pinned: boolean
}

export const argumentLabel = ({ name, required, flag }: Argument) => (flag ? `--${name}` : required ? `<${name}>` : `[${name}]`)

export const lineOf = ({ path }: Command) => `/${path.join(' ')}`

const hintOf = (command: Command) => [lineOf(command), ...positionalArguments(command).map(argumentLabel)].join(' ')

const rowOf = (command: Command, pins: readonly string[]): Row => ({
  group: command.group,
  kind: command.group,
  label: command.summary,
  hint: hintOf(command),
  line: lineOf(command),
  needsArguments: positionalArguments(command).some(({ required }) => required),
  pinned: pins.includes(lineOf(command)),
})

function pinRow(line: string, table: CommandTable): Row {
  const parsed = parseCommandLine(line, table)
  const common = { group: 'Pinned', line, pinned: true }
  if (typeof parsed !== 'object') return { ...common, kind: 'Help', label: withoutSlash(line), typed: true, needsArguments: true }
  const { command } = parsed
  const needsArguments = missingArguments(parsed) !== undefined
  if (line.trim().toLowerCase() === lineOf(command))
    return { ...common, kind: command.group, label: command.summary, hint: hintOf(command), needsArguments }
  return { ...common, kind: command.group, label: withoutSlash(line), typed: true, needsArguments }
}

const instancesShown = 6

/** Goes to an instance. One that shares its name shows its id, too. */
const instanceRow = ({ value, label = value, hint }: Suggestion, pins: readonly string[]): Row => {
  const line = `/instance select ${value}`
  return { group: 'Instances', kind: 'Instance', label, ...(hint && !value.includes(label) && { hint }), line, needsArguments: false, pinned: pins.includes(line) }
}

/** All commands with the pinned lines first, or the instances and commands that fit the text, the best first. */
export function listRows(text: string, pins: readonly string[], table: CommandTable, instances: readonly Suggestion[] = []): Row[] {
  const commands = table.filter(({ path }) => path[0] !== 'go') // each view has a command of its own
  const query = text.trim().toLowerCase()
  if (query === '')
    return [
      ...pins.map(line => pinRow(line, table)),
      ...commands.filter(command => !pins.includes(lineOf(command))).map(command => rowOf(command, pins)),
    ]
  const scored = commands
    .map(command => ({ command, words: `${command.summary} ${command.keywords ?? ''} ${command.path.join(' ')}`.toLowerCase() }))
    .map(one => ({ ...one, score: fuzzyScore(query, one.words) }))
    .filter(({ score }) => score !== undefined)
    .sort((a, b) => a.score! - b.score!)
  const exact = scored.filter(({ words }) => query.split(/\s+/).every(word => words.includes(word)))
  const named = filterSuggestions(instances, query).slice(0, instancesShown)
  // Letters that are strewn over a text are a guess, for when there is nothing better.
  const found = exact.length + named.length > 0 ? exact : scored
  return [...named.map(one => instanceRow(one, pins)), ...found.map(({ command }) => rowOf(command, pins))]
}

const storageKey = 'xqv.cmd.pins'

export function readPins(): string[] {
  try {
    const pins: unknown = JSON.parse(recall(storageKey) ?? '[]')
    return Array.isArray(pins) ? pins.filter(pin => typeof pin === 'string') : []
  } catch {
    return []
  }
}

/** Adds the line, or takes it away, and answers all that are pinned now. */
export function togglePin(line: string, pins: readonly string[]) {
  const changed = pins.includes(line) ? pins.filter(pin => pin !== line) : [...pins, line]
  remember(storageKey, JSON.stringify(changed))
  return changed
}
