import type { Events } from '../native/commands'
import { failureOf, type Failure } from '../native/errors'
import type { ExitInfo, LaunchProgress } from '../native/records'
import { call, on } from '../native/transport'
import { checkSessions, receiveAccounts, setSignIn, startMicrosoftLogin } from '../state/accounts'
import { exitCodes, findInstance, refreshInstances, refreshModStatus, useInstances } from '../state/instances'
import { reloadMods } from '../state/installedMods'
import { dropProgress, installEnded, installMade, join, leave, setProgress, useOperations } from '../state/operations'
import { say, sayError } from '../state/say'
import { getSettings } from '../state/settings'
import { pushToast } from '../state/toasts'
import { isOpen, showError } from '../state/ui'
import { closeWindow } from './closing'
import { isLogOpen, openLog } from './dialogs'
import { openPackFile, showInstance } from './packDialogs'
import { runForwarded } from './startupInput'

const ignore = () => {}
/** Seconds for which a launcher that quits when a game starts stays out of sight, to tell of one that fails. */
const timeToFail = 30
const isSelected = (id: string) => useInstances.getState().selectedId === id
const operations = useOperations.getState

/** Something has worked on an instance's files. */
function filesChanged(id: string) {
  if (isSelected(id)) void refreshModStatus()
  void reloadMods(id)
}

function gameStarted(id: string) {
  join('running', id)
  leave('working', id)
  dropProgress(id)
  refreshInstances().catch(ignore) // it has been played just now
  filesChanged(id) // its pack may have been updated on the way
  const settings = getSettings()
  if (settings?.console_on_launch && mayShowLog(id)) openLog(id)
  if (settings?.launch_behavior === 'hide') call('window_minimize').catch(ignore)
  if (settings?.launch_behavior === 'quit') call('window_close_after_work', { seconds: timeToFail }).catch(ignore)
}

function gameExited({ instance_id: id, code, error, error_code, needs_relogin, cancelled }: ExitInfo) {
  const { running, stopped } = operations()
  const started = running.has(id)
  const wanted = cancelled || stopped.has(id)
  const name = findInstance(id)?.name ?? id
  for (const group of ['running', 'working', 'stopped'] as const) leave(group, id)
  dropProgress(id)

  if (needs_relogin) {
    pushToast(say('account.sessionExpiredToast'), 'error')
    startMicrosoftLogin()
    void checkSessions()
  } else if (error && !wanted) reportFailure(id, { message: error, code: error_code })

  filesChanged(id)
  refreshInstances().catch(ignore)

  const settings = getSettings()
  const crashed = !wanted && (error !== null || (code ?? 0) !== 0)
  const isAway = settings?.launch_behavior === 'hide' || (crashed && settings?.launch_behavior === 'quit')
  if (isAway) call('window_restore').catch(ignore)
  const showsLog = started && (crashed ? settings?.console_on_crash : settings?.console_on_quit)
  const exitCode = crashed && !error ? code! : undefined
  if (started) exitCodes.set(id, exitCode)
  if (showsLog && mayShowLog(id)) openLog(id) // which says how the game ended
  else if (exitCode !== undefined) pushToast(say('page.crashed', { name, code: exitCode }), 'error', () => openLog(id))
}

/** Leads from a notice to the view that tells more of an instance, and what can be done about it. Nothing where that shows already. */
const wayTo = (id: string) => (isSelected(id) && isOpen('play') ? undefined : () => showInstance(id))

/** A log comes by itself only to who looks at its instance and types nothing, or reads it already. */
const mayShowLog = (id: string) => isLogOpen(id) || (!wayTo(id) && !document.activeElement?.matches('input, textarea'))

/** Tells once what went wrong in the background: where the player looks at the instance, else in a toast. */
function reportFailure(id: string, error: Failure) {
  const onOpen = wayTo(id)
  if (onOpen) pushToast(`${findInstance(id)?.name ?? id}: ${sayError(error)}`, 'error', onOpen)
  else showError(error)
}

function endMaintenance(id: string) {
  leave('maintaining', id)
  dropProgress(id)
  if (isSelected(id)) useInstances.setState({ modStatus: null }) // it would offer what is there now, until the server answers
}

/** Work on a pack also ends well when some files were out of reach, which must not pass for success. */
async function praise(id: string, success: string) {
  const status = await call('modpack_status', { instanceId: id }).catch(() => null)
  const count = status?.failed.length ?? 0
  const onOpen = wayTo(id) // the player may have turned to something else
  if (count === 0) return pushToast(success, 'success', onOpen)
  if (!onOpen) return // that view names them
  pushToast(say('page.modpackIncomplete', { name: findInstance(id)?.name ?? status!.name, count }), 'error', onOpen)
}

/** What work on a pack has come to, going by the state from before it. */
function successOf(id: string) {
  const { name = id, share } = findInstance(id) ?? {}
  if (!isSelected(id)) return `${name}: ${say('page.modpackUpToDate')}`
  const isFirst = !share && useInstances.getState().modStatus?.installed_version === null
  return isFirst ? say('page.installedInstance', { name }) : say('page.modpackUpToDate')
}

function packProgress(report: LaunchProgress) {
  join('maintaining', report.instance_id)
  setProgress(report.instance_id, report)
}

/** What the page does about each event of the native side. Handlers look at the state of that moment. */
export const eventHandlers: { [E in keyof Events]?: (payload: Events[E]) => void } = {
  'launch://progress': report => {
    const id = report.instance_id
    if (operations().running.has(id)) {
      // The page was loaded during this launch, and took it for a running game.
      leave('running', id)
      join('working', id)
    }
    setProgress(id, report)
  },
  'launch://started': gameStarted,
  'launch://exited': gameExited,

  'modpack://progress': packProgress,
  'modpack://done': ({ instance_id: id, error, error_code, cancelled }) => {
    const success = successOf(id)
    endMaintenance(id)
    if (error) reportFailure(id, { message: error, code: error_code })
    else if (!cancelled) void praise(id, success)
    filesChanged(id)
    refreshInstances().catch(ignore)
  },

  'pack://started': async ({ id }) => {
    const install = installMade(id)
    await refreshInstances().catch(ignore)
    install.tell?.(findInstance(id) ? id : null)
  },
  'pack://progress': packProgress,
  'pack://done': async ({ instance_id: id, instance, error, error_code, cancelled }) => {
    const install = installEnded()
    endMaintenance(id)
    if (cancelled) pushToast(say('page.installCancelled'))
    else if (instance) void praise(id, say('page.installedInstance', { name: instance.name }))

    await refreshInstances(install?.selectedBefore).catch(ignore)
    filesChanged(id)
    if (!error) return
    const message = `${say('page.modpackInstallFailed')}: ${sayError({ message: error, code: error_code })}`
    if (findInstance(id)) reportFailure(id, { message }) // its installation can go on
    else pushToast(message, 'error')
  },

  'window://closing': closing => void closeWindow(closing),

  'auth://microsoft': event => {
    if (event.phase === 'error') return setSignIn({ status: 'error', error: failureOf(event) })
    if (event.phase === 'code') {
      const { phase: status, ...code } = event
      return setSignIn({ status, ...code })
    }
    receiveAccounts(event.store)
    setSignIn(null)
    void checkSessions()
  },

  'cli://command': runForwarded,
  'packwiz://open': openPackFile,
}

export function listenToNative() {
  const names = Object.keys(eventHandlers) as (keyof Events)[]
  const ends = names.map(name => on(name, payload => (eventHandlers[name] as (payload: unknown) => void)(payload)))
  return () => ends.forEach(end => end())
}
