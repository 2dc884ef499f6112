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
  dialogs: { id: number; name: string; content: ReactNode; onGone?: (() => void) | undefined }[]
}

export const useUi = create<Ui>(() => ({ view: 'play', settingsInstanceId: null, error: null, dialogs: [] }))

const set = useUi.setState

/** Fields save their text when they are left. This has them do it before they may go; whoever types elsewhere types on. */
export function saveTyped() {
  const field = document.activeElement
  if (!(field instanceof HTMLElement) || !field.matches('input, textarea')) return
  field.blur()
  field.focus({ preventScroll: true })
}

function change(fields: Partial<Ui>) {
  saveTyped()
  set(fields)
}

export const showView = (view: ViewId) => change({ view })
export function openInstanceSettings(id: string) {
  const { error, settingsInstanceId } = useUi.getState()
  if (id !== settingsInstanceId && error?.place === 'instance-settings') clearError() // it is about the other one
  change({ view: 'instance-settings', settingsInstanceId: id })
}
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
/** Another instance shows now: what views tell is about the one before. */
export const clearViewErrors = () => set(({ error }) => (error && dialogIds.includes(error.place) ? {} : { error: null }))

let lastSeen = 0
/** An error has been drawn. */
export const errorSeen = (number: number) => void (lastSeen = number)

/** For an open dialog, which takes its error along when it closes. One that nobody has seen there goes on to the place below. */
export function holdErrors(dialogId: string) {
  dialogIds.push(dialogId)
  return () => {
    dialogIds.splice(dialogIds.indexOf(dialogId), 1)
    set(({ view, error }) => {
      if (error?.place !== dialogId) return {}
      return { error: error.number === lastSeen ? null : { ...error, place: dialogIds.at(-1) ?? view } }
    })
  }
}

let opened = 0

/** Opens a dialog. One with the same name goes at once. `onGone` hears of its end, whatever brings that about. */
export function openDialog(name: string, content: ReactNode, onGone?: () => void) {
  closeDialog(name)
  set(({ dialogs }) => ({ dialogs: [...dialogs, { id: ++opened, name, content, onGone }] }))
}
/** Shows other content in a dialog that may be open already: what was typed there stays. */
export function showInDialog(name: string, content: ReactNode) {
  if (!useUi.getState().dialogs.some(dialog => dialog.name === name)) return openDialog(name, content)
  set(({ dialogs }) => ({ dialogs: dialogs.map(dialog => (dialog.name === name ? { ...dialog, content } : dialog)) }))
}
export function closeDialog(name: string) {
  const { dialogs } = useUi.getState()
  const closed = dialogs.find(dialog => dialog.name === name)
  if (!closed) return
  set({ dialogs: dialogs.filter(dialog => dialog !== closed) })
  closed.onGone?.()
}
