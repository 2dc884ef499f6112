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
  /** The pack install under way, and the instance it makes once there is one. */
  install: { instanceId: string | null; selectedBefore?: string | null } | null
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
  install: null,
}))

const { getState: get, setState: set } = useOperations

type Group = 'working' | 'running' | 'maintaining' | 'stopped'

export const join = (group: Group, id: string) => set(all => ({ [group]: new Set(all[group]).add(id) }))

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
  dropProgress(id)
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

export function stopGame(id: string) {
  join('stopped', id)
  call('stop', { instanceId: id }).catch(error => {
    leave('stopped', id)
    showError(error)
  })
}

/** Starts the install of a modpack, which makes an instance. It reports by events. */
export async function installPack(start: () => Promise<unknown>) {
  set({ install: { instanceId: null } })
  try {
    await start()
  } catch (error) {
    set({ install: null })
    showError(error)
  }
}

/** What the native side calls a pack install, whose instance may not exist yet. */
const installKey = '__install__'
const cancelKey = (id: string) => (get().install?.instanceId === id ? installKey : id)

/** Cancels a launch or pack operation. */
export const cancelOperation = (id: string) =>
  call('cancel_op', { instanceId: cancelKey(id) }).catch(showError)
