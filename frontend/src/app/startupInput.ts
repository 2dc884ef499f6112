import type { PendingStartup } from '../native/records'
import { call } from '../native/transport'
import { pushToast } from '../state/toasts'
import { openShare } from './packDialogs'

/** Runs a command line given to a start of the launcher, or opens a "vornick:" link given in its place. */
export function runCommandLine(line: string) {
  // Whatever the link holds: anybody can write one, so it must never run as a command.
  if (/^vornick:/i.test(line)) openShare(line)
  else pushToast(`Unknown command: ${line}`, 'error')
}

/** Tells the native side that the page listens, and takes what waited for it. */
export async function takeStartupInput() {
  const { open, command }: PendingStartup = await call('cli_ready')
  if (open) openShare(open)
  if (command) runCommandLine(command)
}
