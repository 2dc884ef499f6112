import { showError } from '../state/ui'
import type { CommandContext } from './context'
import { missingArguments, parseCommandLine, splitLines, valueOf, type CommandTable } from './grammar'

/** Runs each command once the one before has ended. The first that fails ends the text, and the user is told. */
export async function runCommandLine(text: string, table: CommandTable, context: CommandContext) {
  try {
    for (const line of splitLines(text)) {
      const message = await runOne(line, table, context)
      if (message) context.toast(message)
    }
  } catch (error) {
    showError(error)
  }
}

function runOne(line: string, table: CommandTable, context: CommandContext) {
  const parsed = parseCommandLine(line, table)
  if (parsed === undefined) return
  if (typeof parsed === 'string') throw parsed
  const { path, run } = parsed.command
  const missing = missingArguments(parsed)
  if (missing) throw `${path.join(' ')} - ${missing}`
  return run(name => valueOf(parsed, name) ?? '', context)
}
