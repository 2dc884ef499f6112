import { Check } from 'lucide-react'
import { useEffect, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { Popup, type Anchor } from './popup'

interface MenuProps {
  anchor: Anchor
  onClose: () => void
  align?: 'left' | 'right'
  children: ReactNode
}

/** A list of actions at a button or at the pointer. The arrow keys move through its items. */
export function Menu({ anchor, onClose, align = 'left', children }: MenuProps) {
  const list = useRef<HTMLDivElement>(null)
  const items = () => [...list.current!.querySelectorAll<HTMLElement>('[role^=menuitem]:not(:disabled)')]
  useEffect(() => list.current!.focus(), [])

  const move = (event: KeyboardEvent) => {
    const all = items()
    const at = all.indexOf(document.activeElement as HTMLElement)
    const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[event.key]
    if (event.key === 'Tab') onClose()
    else if (next === undefined) return
    else all.at(next % all.length)?.focus()
    event.preventDefault()
  }
  return (
    <Popup anchor={anchor} onClose={onClose} align={align} width={224}>
      <div ref={list} role="menu" tabIndex={-1} className="outline-none!" onKeyDown={move}>
        {children}
      </div>
    </Popup>
  )
}

interface MenuItemProps {
  icon?: ReactNode
  onClick: () => void
  disabled?: boolean
  danger?: boolean
  /** For a choice: whether this is the present one. */
  checked?: boolean
  children: ReactNode
}

export function MenuItem({ icon, onClick, disabled, danger, checked, children }: MenuItemProps) {
  return (
    <button
      type="button"
      role={checked === undefined ? 'menuitem' : 'menuitemradio'}
      aria-checked={checked}
      disabled={disabled}
      onClick={onClick}
      className={`flex h-8 w-full items-center gap-2.5 rounded-md px-2.5 text-left outline-none! focus:bg-ink-700 disabled:opacity-45 hover:not-disabled:bg-ink-700 [&>svg]:size-4 [&>svg]:shrink-0 ${danger ? 'text-danger' : 'text-soft hover:not-disabled:text-fg'}`}
    >
      {icon}
      <span className="mr-auto truncate">{children}</span>
      {checked && <Check className="text-accent" />}
    </button>
  )
}

export const MenuHeading = ({ children }: { children: ReactNode }) => (
  <p className="px-2.5 pt-2 pb-1 text-2xs font-medium text-muted">{children}</p>
)
export const MenuDivider = () => <hr className="my-1 border-edge" />
