import { Check, ChevronDown } from 'lucide-react'
import { useEffect, useId, useRef, useState, type CSSProperties, type KeyboardEvent } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Spinner } from './Button'
import { Popup, type Anchor } from './popup'

export interface Option<T extends string> {
  value: T
  label: string
}

interface Props<T extends string> {
  value: T | null
  onChange: (value: T) => void
  options: readonly Option<T>[]
  placeholder?: string
  /** Sets the accent's variables for the list, which lies outside of the region it belongs to. */
  accentStyle?: CSSProperties
  disabled?: boolean
  loading?: boolean
  /** What it chooses, where no label says so. */
  label?: string
}

export function SelectMenu<T extends string>(props: Props<T>) {
  const { value, onChange, options, placeholder, accentStyle, disabled, loading, label } = props
  const t = useTranslate()
  const id = useId()
  const button = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<Anchor | null>(null)
  const [active, setActive] = useState(0)
  const typed = useRef({ text: '', at: 0 })
  const chosen = options.findIndex(option => option.value === value)

  const open = () => {
    setActive(Math.max(chosen, 0))
    setAnchor(button.current!.getBoundingClientRect())
  }
  const choose = (index: number) => {
    const option = options[index]
    setAnchor(null)
    if (option) onChange(option.value)
  }
  const find = (letter: string) => {
    const now = performance.now()
    const text = (now - typed.current.at < 700 ? typed.current.text : '') + letter.toLowerCase()
    typed.current = { text, at: now }
    const found = options.findIndex(option => option.label.toLowerCase().startsWith(text))
    if (found >= 0) setActive(found)
  }
  const press = (event: KeyboardEvent) => {
    const { key } = event
    const last = options.length - 1
    const moves: Record<string, number> = { ArrowDown: active + 1, ArrowUp: active - 1, Home: 0, End: last }
    if (!anchor) {
      if (key !== 'ArrowDown' && key !== 'ArrowUp') return
      open()
    } else if (moves[key] !== undefined) setActive(Math.min(Math.max(moves[key], 0), last))
    else if (key === 'Enter' || key === ' ') choose(active)
    else if (key === 'Tab') return setAnchor(null)
    else if (key.length === 1) find(key)
    else return
    event.preventDefault()
  }

  return (
    <>
      <button
        ref={button}
        type="button"
        role="combobox"
        aria-label={label}
        aria-expanded={anchor !== null}
        aria-controls={id}
        aria-activedescendant={anchor ? `${id}-${active}` : undefined}
        disabled={disabled}
        onClick={() => (anchor ? setAnchor(null) : open())}
        onKeyDown={press}
        className="field flex w-full min-w-0 items-center gap-2 text-left disabled:opacity-50"
      >
        <span className={`mr-auto truncate ${chosen < 0 ? 'text-muted' : ''}`}>
          {options[chosen]?.label ?? placeholder ?? t('ui.select')}
        </span>
        {loading && <Spinner className="size-3.5 text-muted" />}
        <ChevronDown className={`size-4 shrink-0 text-muted transition-transform ${anchor ? 'rotate-180' : ''}`} />
      </button>
      {anchor && (
        <Popup anchor={anchor} onClose={() => setAnchor(null)} maxHeight={256} role="listbox" id={id} style={accentStyle ?? {}}>
          {options.map((option, index) => (
            <Item
              key={option.value}
              id={`${id}-${index}`}
              label={option.label}
              chosen={index === chosen}
              active={index === active}
              onPoint={() => setActive(index)}
              onChoose={() => choose(index)}
            />
          ))}
        </Popup>
      )}
    </>
  )
}

interface ItemProps {
  id: string
  label: string
  chosen: boolean
  active: boolean
  onPoint: () => void
  onChoose: () => void
}

function Item({ id, label, chosen, active, onPoint, onChoose }: ItemProps) {
  const item = useRef<HTMLDivElement>(null)
  const opening = useRef(true)
  useEffect(() => {
    if (active) item.current!.scrollIntoView({ block: opening.current ? 'center' : 'nearest' })
    opening.current = false
  }, [active])
  return (
    <div
      ref={item}
      id={id}
      role="option"
      aria-selected={chosen}
      onPointerMove={onPoint}
      onClick={onChoose}
      className={`flex h-8 items-center gap-2 rounded-md px-2.5 ${active ? 'bg-ink-700 text-fg' : 'text-soft'}`}
    >
      <span className="mr-auto truncate">{label}</span>
      {chosen && (
        <span className="grid size-4 place-items-center rounded-full bg-ambrel-500 text-on-accent">
          <Check className="size-3" strokeWidth={3} />
        </span>
      )}
    </div>
  )
}
