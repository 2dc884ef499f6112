import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'

export interface Segment<T extends string> {
  id: T
  label?: ReactNode
  icon?: ReactNode
  title?: string
  disabled?: boolean
}

interface Props<T extends string> {
  value: T
  onChange: (id: T) => void
  options: readonly Segment<T>[]
  size?: 'sm' | 'md'
  className?: string
  /** Makes it a row of tabs, which switch what is in the element of this id. */
  panel?: string
}

export function SegmentedControl<T extends string>(props: Props<T>) {
  const { value, onChange, options, size = 'md', className = '', panel } = props
  const row = useRef<HTMLDivElement>(null)
  const [marker, setMarker] = useState<{ left: number; width: number; slides: boolean } | null>(null)

  useEffect(() => {
    const element = row.current! // the observer may be called once more after it has left the page
    // Called at once too, but only when the page is laid out: measuring earlier would have it laid out twice.
    const observer = new ResizeObserver(() => {
      const chosen = element.querySelector<HTMLElement>('[data-chosen=true]')
      if (chosen) setMarker(old => ({ left: chosen.offsetLeft, width: chosen.offsetWidth, slides: old !== null }))
    })
    observer.observe(element)
    return () => observer.disconnect()
  }, [value])

  const press = (event: KeyboardEvent) => {
    const change = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const free = options.filter(option => !option.disabled)
    if (!change || free.length === 0) return
    const next = free.at((free.findIndex(option => option.id === value) + change) % free.length)!
    event.preventDefault()
    onChange(next.id)
    row.current!.querySelector<HTMLElement>(`[data-id="${next.id}"]`)?.focus()
  }

  return (
    <div
      ref={row}
      role={panel ? 'tablist' : 'radiogroup'}
      onKeyDown={press}
      className={`relative inline-flex rounded-[9px] border border-edge bg-ink-950 p-0.5 ${className}`}
    >
      {marker && (
        <span
          aria-hidden
          className={`absolute inset-y-0.5 rounded-[7px] bg-ink-700 shadow-card ${marker.slides ? 'transition-all duration-200 ease-out-soft' : ''}`}
          style={{ left: marker.left, width: marker.width }}
        />
      )}
      {options.map(({ id, label, icon, title, disabled }) => (
        <button
          key={id}
          type="button"
          {...(panel
            ? { role: 'tab', id: `${panel}-${id}`, 'aria-selected': id === value, 'aria-controls': panel }
            : { role: 'radio', 'aria-checked': id === value })}
          data-id={id}
          data-chosen={id === value}
          aria-label={label ? undefined : title}
          title={title}
          disabled={disabled}
          tabIndex={id === value ? 0 : -1}
          onClick={() => onChange(id)}
          className={`relative inline-flex flex-1 items-center justify-center gap-1.5 rounded-[7px] font-medium whitespace-nowrap text-muted transition-colors hover:not-disabled:text-fg disabled:opacity-40 data-[chosen=true]:text-fg [&>svg]:size-4 ${size === 'sm' ? 'h-6 px-2.5 text-xs' : 'h-7 px-3.5 text-sm'}`}
        >
          {icon}
          {label}
        </button>
      ))}
    </div>
  )
}
