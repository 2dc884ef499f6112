import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type CSSProperties, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { clamp } from '../theme/accent'
import { refocus, useLayer } from './layers'

/** A place in the window: an element's rectangle, or the pointer with neither width nor height. */
export type Anchor = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

export const anchorAt = (x: number, y: number): Anchor => ({ left: x, right: x, top: y, bottom: y })

const gap = 4
const margin = 8

/** Below the anchor, else above it; what fits in neither place lies over the anchor, at the window's end. */
export function placePopup(anchor: Anchor, height: number) {
  const below = innerHeight - anchor.bottom - gap - margin
  const above = anchor.top - gap - margin
  if (height <= below) return { top: anchor.bottom + gap, maxHeight: below }
  if (height <= above) return { bottom: innerHeight - anchor.top + gap, maxHeight: above }
  return { bottom: margin, maxHeight: innerHeight - 2 * margin }
}

/** Closes a pop-up on Escape, when the window changes size, and when what it was opened from scrolls. */
function useDismiss(close: () => void, opener: Element | null) {
  const act = useEffectEvent(close)
  useLayer(true, close)
  useEffect(() => {
    const dismiss = () => act()
    const dismissIfMoved = ({ target }: Event) => {
      if (target instanceof Node && target.contains(opener)) act()
    }
    addEventListener('resize', dismiss)
    addEventListener('scroll', dismissIfMoved, true)
    return () => {
      removeEventListener('resize', dismiss)
      removeEventListener('scroll', dismissIfMoved, true)
    }
  }, [opener])
}

interface PopupProps {
  anchor: Anchor
  onClose: () => void
  /** What is higher scrolls. */
  maxHeight?: number
  /** In pixels; the anchor's own when missing. */
  width?: number
  align?: 'left' | 'right'
  role?: string
  id?: string
  className?: string
  style?: CSSProperties
  children: ReactNode
}

/** Lies above everything, dialogs included. A press outside closes it and does nothing else. */
export function Popup(props: PopupProps) {
  const { anchor, onClose, maxHeight = Infinity, width = anchor.right - anchor.left, align = 'left', className = '', style } = props
  const popup = useRef<HTMLDivElement>(null)
  const [focused] = useState(() => document.activeElement)
  useDismiss(onClose, focused)
  useLayoutEffect(() => () => refocus(focused), [focused])
  const [height, setHeight] = useState(0)
  useLayoutEffect(() => {
    const { scrollHeight, offsetHeight, clientHeight } = popup.current!
    setHeight(scrollHeight + offsetHeight - clientHeight) // with its border, however little of it has room so far
  }, [])
  const place = placePopup(anchor, Math.min(height, maxHeight))
  const left = clamp(align === 'left' ? anchor.left : anchor.right - width, margin, innerWidth - width - margin)
  return createPortal(
    <div className="fixed inset-0 z-50" onMouseDown={onClose} onContextMenu={event => event.preventDefault()}>
      <div
        ref={popup}
        role={props.role}
        id={props.id}
        onMouseDown={event => event.stopPropagation()}
        className={`menu-scroll fade-in fixed overflow-y-auto rounded-[10px] border border-edge bg-control p-1 shadow-pop ${className}`}
        style={{ left, width, ...place, maxHeight: Math.min(place.maxHeight, maxHeight), ...style }}
      >
        {props.children}
      </div>
    </div>,
    document.body,
  )
}
