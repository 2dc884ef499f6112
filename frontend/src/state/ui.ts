import type { ReactNode } from 'react'
import { create } from 'zustand'
import { failureOf, type Failure } from '../native/errors'
import { Told } from './work'

export type ViewId = 'instances' | 'play' | 'mods' | 'worlds' | 'servers' | 'skin' | 'screenshots' | 'settings' | 'instance-settings'

interface Ui {
  view: ViewId
  /** The instance that the view "instance-settings" shows. */
  settingsInstanceId: string | null
  /** The last failure of something that the user asked for, and where it shows: in a view, or the dialog of this id. */
  error: (Failure & { number: number; place: string }) | null
  /** Open dialogs of the page as a whole, the newest last. Views draw their own ones themselves. */
  dialogs: { name: string; content: ReactNode }[]
}

export const useUi = create<Ui>(() => ({ view: 'play', settingsInstanceId: null, error: null, dialogs: [] }))

const set = useUi.setState

export const showView = (view: ViewId) => set({ view })
export const openInstanceSettings = (id: string) => set({ view: 'instance-settings', settingsInstanceId: id })
/** Leaves a view that has nothing to show any more. What the user should know of it goes along. */
export const leaveView = () =>
  set(({ view, error }) => ({ view: 'instances', error: error?.place === view ? { ...error, place: 'instances' } : error }))

/** The ids of open dialogs, the newest last. */
const dialogIds: string[] = []
let errors = 0

/** Shows an error where the user is: in the newest dialog, or the view. It stays there until the user closes it. */
export function showError(error: unknown) {
  if (error instanceof Told) return
  set(({ view }) => ({ error: { ...failureOf(error), number: ++errors, place: dialogIds.at(-1) ?? view } }))
}
/** Whether a view shows with nothing on top of it. */
export const isOpen = (view: ViewId) => useUi.getState().view === view && dialogIds.length === 0
export const clearError = () => set({ error: null })

/** For an open dialog, which takes its error along when it closes. */
export function holdErrors(dialogId: string) {
  dialogIds.push(dialogId)
  return () => {
    dialogIds.splice(dialogIds.indexOf(dialogId), 1)
    if (useUi.getState().error?.place === dialogId) clearError()
  }
}

/** Opens a dialog, in place of one with the same name. */
export const openDialog = (name: string, content: ReactNode) =>
  set(({ dialogs }) => ({ dialogs: [...dialogs.filter(dialog => dialog.name !== name), { name, content }] }))
export const closeDialog = (name: string) =>
  set(({ dialogs }) => ({ dialogs: dialogs.filter(dialog => dialog.name !== name) }))
