import type { ReactNode } from 'react'
import { create } from 'zustand'

export type ViewId = 'instances' | 'play' | 'mods' | 'worlds' | 'servers' | 'skin' | 'screenshots' | 'settings' | 'instance-settings'

interface Ui {
  view: ViewId
  /** The instance that the view "instance-settings" shows. */
  settingsInstanceId: string | null
  /** The last failure of something that the user asked for. */
  error: { text: string; number: number } | null
  /** Open dialogs of the page as a whole, the newest last. Views draw their own ones themselves. */
  dialogs: { name: string; content: ReactNode }[]
}

export const useUi = create<Ui>(() => ({ view: 'play', settingsInstanceId: null, error: null, dialogs: [] }))

const set = useUi.setState

/** An error belongs to what the user did in the view, and stays there. */
export const showView = (view: ViewId) => set({ view, error: null })
export const openInstanceSettings = (id: string) => set({ view: 'instance-settings', settingsInstanceId: id, error: null })
/** Leaves a view that has nothing to show any more. What the user should know of it goes along. */
export const leaveView = () => set({ view: 'instances' })
let errors = 0
export const showError = (text: string) => set({ error: { text, number: ++errors } })
export const clearError = () => set({ error: null })

/** Opens a dialog, in place of one with the same name. */
export const openDialog = (name: string, content: ReactNode) =>
  set(({ dialogs }) => ({ dialogs: [...dialogs.filter(dialog => dialog.name !== name), { name, content }] }))
export const closeDialog = (name: string) =>
  set(({ dialogs }) => ({ dialogs: dialogs.filter(dialog => dialog.name !== name) }))
