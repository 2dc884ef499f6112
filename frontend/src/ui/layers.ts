import { useEffect, useEffectEvent, useLayoutEffect, useState, type RefObject } from 'react'

/** Open dialogs, menus and lists, the newest last. Escape goes to the newest one alone. */
const layers: { onEscape: () => void }[] = []

export function useLayer(open: boolean, onEscape: () => void) {
  const act = useEffectEvent(onEscape)
  // Before it is seen: a key that is pressed at once is meant for it.
  useLayoutEffect(() => {
    if (!open) return
    const layer = { onEscape: () => act() }
    layers.push(layer)
    return () => void layers.splice(layers.indexOf(layer), 1)
  }, [open])
}

/** False when nothing was open. */
export function escapeLayer() {
  layers.at(-1)?.onEscape()
  return layers.length > 0
}

/** The page's frame and the dialogs on top of it: only the last one takes clicks and the keyboard's focus. */
const stack: HTMLElement[] = []

const update = () => stack.forEach(element => (element.inert = element !== stack.at(-1)))

export function addToStack(element: HTMLElement) {
  stack.push(element)
  update()
  return () => {
    stack.splice(stack.indexOf(element), 1)
    update()
  }
}

/** Leaves what an overlay covers undrawn once that has opened: it would be painted again with each frame of it. */
export function useCover(on: boolean, overlay: RefObject<HTMLElement | null>) {
  useEffect(() => {
    if (!on) return
    let below: HTMLElement[] = []
    const show = (visibility: string) => below.forEach(element => (element.style.visibility = visibility))
    const opened = setTimeout(() => {
      below = stack.slice(0, stack.indexOf(overlay.current!))
      show('hidden')
    }, 300)
    return () => {
      clearTimeout(opened)
      show('')
    }
  }, [on, overlay])
}

/** Gives the focus back to what had it, unless something lies over that. */
export function refocus(element: Element | null) {
  if (element instanceof HTMLElement && !element.closest('[inert]')) element.focus({ preventScroll: true })
}

/**
 * Puts what is open on top of all else, with the focus somewhere in it. Once it has gone, the focus is where it was, or
 * where the user has put it since the closing began.
 */
export function useOnTop(open: boolean, overlay: RefObject<HTMLElement | null>, first = overlay) {
  const [opener] = useState(() => document.activeElement)
  useEffect(() => (open ? addToStack(overlay.current!) : undefined), [open, overlay])
  useEffect(() => {
    const before = opener?.isConnected ? opener : document.activeElement // a menu's item is gone, and its button has it
    if (!first.current!.contains(document.activeElement)) first.current!.focus()
    return () => {
      if (document.activeElement === document.body) refocus(before)
    }
  }, [opener, overlay, first])
}
