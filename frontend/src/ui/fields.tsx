import { ChevronDown, ChevronUp } from 'lucide-react'
import { useId, type ChangeEvent, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { clamp } from '../theme/accent'
import { useFollowing } from './useFollowing'

/** A label above its control. */
export function FormField({ label, hint, children }: { label: ReactNode; hint?: ReactNode; children: ReactNode }) {
  const id = useId()
  return (
    <div role="group" aria-labelledby={id} className="flex min-w-0 flex-col gap-1.5">
      <span id={id} className="text-xs font-medium text-soft">
        {label}
      </span>
      {children}
      {hint && <span className="text-2xs text-muted">{hint}</span>}
    </div>
  )
}

interface Committed {
  value: string
  /** Given the text when the user leaves the field or presses Enter, if it changed. Escape restores the text. */
  onCommit: (text: string) => void
}
type Own<T extends 'input' | 'textarea'> = Omit<ComponentProps<T>, 'value' | 'onChange' | 'children'>

function useCommitted({ value, onCommit }: Committed) {
  const [text, setText] = useFollowing(value)
  return {
    value: text,
    spellCheck: false,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => setText(event.target.value),
    onBlur: () => {
      setText(value) // what was made of the text comes back as the new value
      if (text !== value) onCommit(text)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.key === 'Enter' && event.currentTarget.tagName === 'INPUT') event.currentTarget.blur()
      if (event.key !== 'Escape' || text === value) return
      event.stopPropagation()
      setText(value)
    },
  }
}

export function TextField({ value, onCommit, className = '', ...rest }: Committed & Own<'input'>) {
  return <input {...useCommitted({ value, onCommit })} {...rest} className={`field w-full ${className}`} />
}

/** As TextField, but Enter begins a new line. */
export function TextArea({ value, onCommit, className = '', ...rest }: Committed & Own<'textarea'>) {
  return <textarea {...useCommitted({ value, onCommit })} {...rest} className={`field w-full ${className}`} />
}

type OptionalProps = Omit<ComponentProps<typeof TextField>, 'value' | 'onCommit'> & {
  value: string | null
  onCommit: (text: string | null) => void
}

/** For a text that may be missing: blanks around it are dropped, and nothing but blanks means none. */
export const OptionalTextField = ({ value, onCommit, ...rest }: OptionalProps) => (
  <TextField {...rest} value={value ?? ''} onCommit={text => onCommit(text.trim() || null)} />
)

interface NumberFieldProps {
  value: number | null
  onChange: (value: number | null) => void
  min?: number
  max?: number
  step?: number
  placeholder?: string
  label?: string
}

/** What a typed number becomes: whole and within its bounds, null when empty, undefined when it is none. */
export function readNumber(text: string, min = -Infinity, max = Infinity) {
  if (text.trim() === '') return null
  const number = Math.round(Number(text))
  return Number.isFinite(number) ? clamp(number, min, max) : undefined
}

export function NumberField({ value, onChange, min, max, step = 1, placeholder, label }: NumberFieldProps) {
  const t = useTranslate()
  const shown = value === null ? '' : String(value)
  const [text, setText] = useFollowing(shown)

  const commit = () => {
    const number = readNumber(text, min, max)
    setText(shown) // as in a text field
    if (number !== undefined && number !== value) onChange(number)
  }
  const stepBy = (change: number) => {
    const base = readNumber(text) ?? value ?? min ?? 0
    onChange(clamp(base + change, min ?? -Infinity, max ?? Infinity))
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter') event.currentTarget.blur()
    else if (event.key === 'ArrowUp') stepBy(step)
    else if (event.key === 'ArrowDown') stepBy(-step)
    else if (event.key === 'Escape' && text !== shown) setText(shown)
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const stepper = (title: string, change: number, icon: ReactNode) => (
    <button
      type="button"
      tabIndex={-1}
      aria-label={title}
      onClick={() => stepBy(change)}
      className="grid h-3.5 w-5 place-items-center rounded-sm text-muted hover:bg-ink-700 hover:text-fg [&>svg]:size-3"
    >
      {icon}
    </button>
  )
  return (
    <span className="relative block w-full min-w-0">
      <input
        value={text}
        inputMode="numeric"
        aria-label={label}
        placeholder={placeholder}
        onChange={event => setText(event.target.value)}
        onBlur={commit}
        onKeyDown={press}
        className="field w-full pr-7 tabular-nums"
      />
      <span className="absolute top-0.5 right-1 bottom-0.5 flex flex-col justify-center">
        {stepper(t('ui.increase'), step, <ChevronUp />)}
        {stepper(t('ui.decrease'), -step, <ChevronDown />)}
      </span>
    </span>
  )
}

interface SwitchProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  labelledBy?: string
}

export function OnOffSwitch({ checked, onChange, disabled, labelledBy }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-labelledby={labelledBy}
      disabled={disabled}
      onClick={() => onChange(!checked)}
      className="group h-5 w-9 shrink-0 rounded-full border border-edge bg-ink-700 p-0.5 transition-colors disabled:opacity-50 aria-checked:border-transparent aria-checked:bg-ambrel-500"
    >
      <span className="block size-3.5 rounded-full bg-white/85 shadow-sm transition-transform duration-200 ease-out-soft group-aria-checked:translate-x-4 group-aria-checked:bg-on-accent" />
    </button>
  )
}

interface ToggleRowProps extends Omit<SwitchProps, 'labelledBy'> {
  label: ReactNode
  description?: ReactNode
}

export function ToggleRow({ label, description, ...rest }: ToggleRowProps) {
  const id = useId()
  return (
    <label className="flex cursor-pointer items-center justify-between gap-4">
      <span className="min-w-0">
        <span id={id} className="block text-sm text-fg">
          {label}
        </span>
        {description && <span className="block text-2xs text-muted">{description}</span>}
      </span>
      <OnOffSwitch labelledBy={id} {...rest} />
    </label>
  )
}
