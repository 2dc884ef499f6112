import type { Events } from '../native/commands'
import { failureOf, type Failure } from '../native/errors'
import type { ExitInfo } from '../native/records'
import { call, on } from '../native/transport'
import { checkSessions, receiveAccounts, setSignIn, startMicrosoftLogin } from '../state/accounts'
import {
  defaultInstanceId,
  findInstance,
  flushInstances,
  refreshInstances,
  refreshModStatus,
  selectInstance,
  useInstances,
} from '../state/instances'
import { dropProgress, join, leave, setProgress, useOperations } from '../state/operations'
import { say, sayError } from '../state/say'
import { flushSettings, getSettings } from '../state/settings'
import { pushToast } from '../state/toasts'
import { isOpen, showError } from '../state/ui'
import { openLog } from './dialogs'
import { closeAddInstance, openShare, showInstance } from './packDialogs'
import { runForwarded } from './startupInput'

const ignore = () => {}
const isSelected = (id: string) => useInstances.getState().selectedId === id
const operations = useOperations.getState

function gameStarted(id: string) {
  join('running', id)
  leave('working', id)
  dropProgress(id)
  refreshInstances().catch(ignore) // it has been played just now
  if (isSelected(id)) void refreshModStatus() // its pack may have been updated on the way
  const settings = getSettings()
  if (settings?.console_on_launch) openLog(id, true)
  if (settings?.launch_behavior === 'hide') call('window_minimize').catch(ignore)
  if (settings?.launch_behavior === 'quit') call('window_close').catch(ignore)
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

  if (isSelected(id)) void refreshModStatus()
  refreshInstances().catch(ignore)

  const settings = getSettings()
  if (settings?.launch_behavior === 'hide') call('window_restore').catch(ignore)
  const crashed = !wanted && (error !== null || (code ?? 0) !== 0)
  const showsLog = started && (crashed ? settings?.console_on_crash : settings?.console_on_quit)
  const exitCode = crashed && !error ? code! : undefined
  if (showsLog) openLog(id, false, exitCode) // which says how the game ended
  else if (exitCode !== undefined) pushToast(say('page.crashed', { name, code: exitCode }), 'error')
}

/** Tells once what went wrong in the background: where the player looks at the instance, else in a toast. */
function reportFailure(id: string, error: Failure) {
  if (isSelected(id) && isOpen('play')) showError(error)
  else pushToast(`${findInstance(id)?.name ?? id}: ${sayError(error)}`, 'error')
}

function endMaintenance(id: string) {
  leave('maintaining', id)
  dropProgress(id)
}

/** Work on a pack also ends well when some files were out of reach, which must not pass for success. */
async function praise(id: string, success: string) {
  const status = await call('modpack_status', { instanceId: id }).catch(() => null)
  const count = status?.failed.length ?? 0
  if (count === 0) return pushToast(success, 'success')
  if (isSelected(id) && isOpen('play')) return // that view names them
  pushToast(say('page.modpackIncomplete', { name: findInstance(id)?.name ?? status!.name, count }), 'error')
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

  'modpack://progress': report => {
    join('maintaining', report.instance_id)
    setProgress(report.instance_id, report)
  },
  'modpack://done': ({ instance_id: id, error, error_code, cancelled }) => {
    endMaintenance(id)
    const isFirst = isSelected(id) && useInstances.getState().modStatus?.installed_version === null
    if (error) reportFailure(id, { message: error, code: error_code })
    else if (!cancelled) void praise(id, isFirst ? say('page.installedInstance', { name: findInstance(id)?.name ?? id }) : say('page.modpackUpToDate'))
    if (isSelected(id)) void refreshModStatus()
    refreshInstances().catch(ignore)
  },

  'pack://started': async ({ id }) => {
    useOperations.setState({ install: { instanceId: id, selectedBefore: useInstances.getState().selectedId } })
    join('maintaining', id)
    closeAddInstance()
    await refreshInstances().catch(ignore)
    showInstance(id)
  },
  'pack://progress': report => {
    const id = operations().install?.instanceId
    if (!id) return
    join('maintaining', id)
    setProgress(id, { ...report, instance_id: id })
  },
  'pack://done': async ({ instance, error, error_code, cancelled }) => {
    const { install } = operations()
    const id = install?.instanceId
    useOperations.setState({ install: null })
    if (id) endMaintenance(id)
    if (error) pushToast(`${say('page.modpackInstallFailed')}: ${sayError({ message: error, code: error_code })}`, 'error')
    else if (cancelled) pushToast(say('page.installCancelled'))
    else if (instance) void praise(instance.id, say('page.installedInstance', { name: instance.name }))

    await refreshInstances().catch(ignore)
    if (id && isSelected(id) && !findInstance(id)) {
      const before = install.selectedBefore ?? null
      selectInstance(findInstance(before) ? before : defaultInstanceId())
    }
    if (instance && !error && !cancelled) showInstance(instance.id)
  },

  'window://closing': async closing => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // saves the text of a field
    const saved = (await Promise.all([flushSettings(), flushInstances()])).every(Boolean)
    call('window_saved', { closing, saved }).catch(ignore) // if not, the window comes back, so that the user sees why
  },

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
  'packwiz://open': openShare,
}

export function listenToNative() {
  const names = Object.keys(eventHandlers) as (keyof Events)[]
  const ends = names.map(name => on(name, payload => (eventHandlers[name] as (payload: unknown) => void)(payload)))
  return () => ends.forEach(end => end())
}
