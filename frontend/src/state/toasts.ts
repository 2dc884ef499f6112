import { create } from 'zustand'

export type ToastKind = 'success' | 'error' | 'info' | 'progress'

export interface Toast {
  id: number
  kind: ToastKind
  message: string
  /** What a progress toast reports on; there is one toast for each. */
  key?: string
  /** Whole percent; null for an unknown amount. */
  progress?: number | null
  onCancel?: (() => void) | undefined
  /** What it tells of was not begun in an open dialog: it waits until that is closed. */
  waits?: boolean
  /** Leads to what it tells of. */
  onOpen?: (() => void) | undefined
}

const atMost = 5
let lastId = 0

export const useToasts = create<{ toasts: Toast[] }>(() => ({ toasts: [] }))

const change = (edit: (toasts: Toast[]) => Toast[]) => useToasts.setState(({ toasts }) => ({ toasts: edit(toasts) }))

/** Where there are too many, the oldest goes that would go by itself. */
function add(toasts: Toast[], toast: Toast) {
  if (toasts.length < atMost) return [...toasts, toast]
  const oldest = toasts.find(({ kind }) => fades(kind)) ?? toasts[0]
  return [...toasts.filter(other => other !== oldest), toast]
}

/** Errors stay until the user closes them, and progress until it ends. */
export const fades = (kind: ToastKind) => kind === 'success' || kind === 'info'

export const pushToast = (message: string, kind: ToastKind = 'info', onOpen?: () => void) =>
  change(toasts => add(toasts.filter(toast => toast.message !== message || toast.kind !== kind), { id: ++lastId, kind, message, onOpen }))

/** What goes on without its toast, which the user has closed. */
const closed = new Set<string>()

/** Shows how far something has come. The toast stays until it is removed or closed. */
export function upsertProgressToast(key: string, message: string, progress: number | null, onCancel?: () => void, waits = false) {
  if (closed.has(key)) return
  const toast: Toast = { id: ++lastId, kind: 'progress', message, key, progress, onCancel, waits }
  change(toasts =>
    toasts.some(old => old.key === key)
      ? toasts.map(old => (old.key === key ? { ...toast, id: old.id } : old))
      : add(toasts, toast),
  )
}

/** Hides it while something else tells the same. */
export const hideToast = (key: string) => change(toasts => toasts.filter(toast => toast.key !== key))

/** What it told of has ended. */
export function removeToast(key: string) {
  closed.delete(key)
  hideToast(key)
}

export function dismissToast(id: number) {
  const key = useToasts.getState().toasts.find(toast => toast.id === id)?.key
  if (key !== undefined) closed.add(key)
  change(toasts => toasts.filter(toast => toast.id !== id))
}
