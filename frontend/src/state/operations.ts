import { create } from 'zustand'
import type { LaunchProgress, QuickPlay } from '../native/records'
import { call } from '../native/transport'
import { findInstance, flushInstance, selectInstance, useInstances } from './instances'
import { flushSettings } from './settings'
import { clearError, showError, showView } from './ui'

type Ids = ReadonlySet<string>

interface Operations {
  /** Instances whose launch was asked for and has neither started nor ended. */
  working: Ids
  /** Instances whose game runs, in the order in which they started. */
  running: Ids
  /** Instances with a pack operation under way. */
  maintaining: Ids
  /** The last report on each instance. */
  progress: Readonly<Record<string, LaunchProgress>>
  /** Instances whose game the user has stopped: its end is no crash. */
  stopped: Ids
  /** The pack installs that were asked for, in that order: the native side makes one after the other. */
  installs: readonly Install[]
}

interface Install {
  /** The instance that it makes, once there is one. */
  instanceId?: string
  selectedBefore?: string | null
  /** Hears of that instance, or of an end without one. */
  tell?: (id: string | null) => void
}

/** Whether an instance's files are in use: by its game, or by something that changes them. */
export const isInUse = ({ working, running, maintaining }: Operations, id: string) =>
  working.has(id) || running.has(id) || maintaining.has(id)

const none: Ids = new Set()

export const useOperations = create<Operations>(() => ({
  working: none,
  running: none,
  maintaining: none,
  progress: {},
  stopped: none,
  installs: [],
}))

const { getState: get, setState: set } = useOperations

type Group = 'working' | 'running' | 'maintaining' | 'stopped'

export function join(group: Group, id: string) {
  const before = get()[group]
  if (!before.has(id)) set({ [group]: new Set(before).add(id) }) // each report joins, and most change nothing
}

export function leave(group: Group, id: string) {
  const rest = new Set(get()[group])
  if (rest.delete(id)) set({ [group]: rest })
}

export const setProgress = (id: string, report: LaunchProgress) =>
  set(({ progress }) => ({ progress: { ...progress, [id]: report } }))

export const dropProgress = (id: string) => set(({ progress: { [id]: dropped, ...progress } }) => ({ progress }))

/** In percent, or null when the amount is not known. */
export const percentage = (report: LaunchProgress | undefined) =>
  report?.total ? Math.min(Math.round(((report.current ?? 0) / report.total) * 100), 100) : null

export async function launchInstance(id: string, quickPlay: QuickPlay | null = null) {
  if (!findInstance(id) || get().working.has(id) || get().running.has(id)) return
  if (useInstances.getState().selectedId !== id) selectInstance(id)
  clearError()
  if (!get().maintaining.has(id)) dropProgress(id) // else the launch is refused, and that goes on
  leave('stopped', id)
  join('working', id)
  showView('play')
  try {
    await Promise.all([flushInstance(id), flushSettings()]) // the launch reads both from the disk
    await call('launch', { instanceId: id, quickPlay })
  } catch (error) {
    leave('working', id)
    showError(error)
  }
}

/** Lets a game save and end. The second time ends it at once. */
export function stopGame(id: string) {
  join('stopped', id)
  call('stop', { instanceId: id }).catch(error => {
    leave('stopped', id)
    showError(error)
  })
}

/**
 * Begins work of a group on an instance, which the native side reports on by events. A refusal is thrown; what goes on
 * there already, and is perhaps the reason, stays as it is.
 */
export async function begin(group: Group, id: string, start: () => Promise<unknown>) {
  const goesOn = get()[group].has(id)
  join(group, id)
  try {
    await start()
  } catch (error) {
    if (!goesOn) leave(group, id)
    throw error
  }
}

/** As `begin`, for the install of a modpack. Answers the instance that it makes, null when it ends without one. */
export async function installPack(start: () => Promise<unknown>) {
  const install: Install = {}
  const made = new Promise<string | null>(tell => (install.tell = tell))
  set(({ installs }) => ({ installs: [...installs, install] }))
  try {
    await start()
  } catch (error) {
    set(({ installs }) => ({ installs: installs.filter(other => other !== install) }))
    throw error
  }
  return made
}

/** The first install has made its instance. Whoever asked for it is to be told once that can be shown. */
export function installMade(instanceId: string) {
  const [first, ...others] = get().installs
  const install: Install = { ...first, instanceId, selectedBefore: useInstances.getState().selectedId }
  set({ installs: [install, ...others] })
  join('maintaining', instanceId)
  return install
}

/** The first install has ended, perhaps before its instance could be shown. */
export function installEnded() {
  const [install, ...others] = get().installs
  set({ installs: others })
  if (!install?.instanceId) install?.tell?.(null)
  return install
}

/** Cancels a launch or pack operation. */
export const cancelOperation = (id: string) => call('cancel_op', { instanceId: id }).catch(showError)
