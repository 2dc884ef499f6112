import { useEffect, useRef, type KeyboardEvent, type MouseEvent } from 'react'

/** For a name that a double click renames. A click does its work once no second one can follow: soon, or when the pointer leaves. */
export function useClickOrDoubleClick(click: () => void, doubleClick: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const endWait = () => {
    const { current: waits } = timer
    clearTimeout(waits)
    timer.current = undefined
    return waits !== undefined
  }
  const goOn = () => void (endWait() && click())
  return {
    onClick: (event: MouseEvent) => {
      event.stopPropagation()
      if (endWait()) return doubleClick()
      if (event.detail === 0) return click() // a key
      timer.current = setTimeout(goOn, 220)
    },
    onPointerLeave: goOn,
  }
}

interface RenameFieldProps {
  name: string
  /** Given only a name that is neither blank nor the old one. */
  onRename: (name: string) => void
  onClose: () => void
  className?: string
}

/** Stands in a name's place while it is edited. Enter and leaving it save, Escape does not. */
export function RenameField({ name, onRename, onClose, className = '' }: RenameFieldProps) {
  const closed = useRef(false)
  const finish = (text: string) => {
    if (closed.current) return
    closed.current = true
    if (text.trim() !== '' && text.trim() !== name) onRename(text.trim())
    onClose()
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.stopPropagation()
    const stop = event.currentTarget.closest<HTMLElement>('[data-stop]')
    finish(event.key === 'Enter' ? event.currentTarget.value : name)
    requestAnimationFrame(() => stop?.querySelector('button')?.focus())
  }
  return (
    <input
      autoFocus
      defaultValue={name}
      aria-label={name}
      spellCheck={false}
      onFocus={event => {
        event.currentTarget.select()
        event.currentTarget.scrollIntoView({ block: 'nearest' })
      }}
      onBlur={event => finish(event.currentTarget.value)}
      onKeyDown={press}
      onClick={event => event.stopPropagation()}
      className={`field h-7! min-w-0 scroll-my-20 px-1.5! ${className}`}
    />
  )
}
