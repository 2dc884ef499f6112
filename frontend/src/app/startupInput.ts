import type { PendingStartup } from '../native/records'
import { call } from '../native/transport'
import { commandContext } from './commandContext'
import { openPackFile, openShare } from './packDialogs'
import { sharedIsLoaded } from './startup'

/** Runs a command line given to a start of the launcher, or opens a "vornick:" link given in its place. */
export async function runForwarded(line: string) {
  // Whatever the link holds: anybody can write one, so it must never run as a command.
  if (/^vornick:/i.test(line.trim())) return openShare(line)
  const [{ runCommandLine }, { commandTable }] = await Promise.all([
    import('../commands/runner'),
    import('../commands/table'),
    sharedIsLoaded,
  ])
  await runCommandLine(line, commandTable, commandContext)
}

/** Tells the native side that the page listens, and takes what waited for it. */
export async function takeStartupInput() {
  const { open, command }: PendingStartup = await call('cli_ready')
  if (open) openPackFile(open)
  if (command) await runForwarded(command)
}
