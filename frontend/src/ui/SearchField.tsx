import { Search, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Spinner } from './Button'

interface Props {
  value: string
  /** Given the text with every letter. `usePages` waits for a pause and drops late answers. */
  onChange: (text: string) => void
  placeholder?: string
  /** Whether an answer is on its way. */
  busy?: boolean
  /** How much was found, for example. */
  note?: ReactNode
  autoFocus?: boolean
  className?: string
}

/** Escape empties it, before it closes anything. */
export function SearchField({ value, onChange, placeholder, busy, note, autoFocus, className = 'w-60' }: Props) {
  const t = useTranslate()
  const label = placeholder ?? t('common.search')
  return (
    <label className={`field flex min-w-0 cursor-text items-center gap-2 pr-1! focus-within:border-ambrel-500! ${className}`}>
      <span className="shrink-0 text-muted">{busy ? <Spinner /> : <Search className="size-4" />}</span>
      <input
        autoFocus={autoFocus}
        value={value}
        onChange={event => onChange(event.target.value)}
        onKeyDown={event => {
          if (event.key !== 'Escape' || value === '') return
          event.stopPropagation()
          onChange('')
        }}
        placeholder={label}
        aria-label={label}
        spellCheck={false}
        className="h-full min-w-0 flex-1 bg-transparent outline-none!"
      />
      {value !== '' && (
        <>
          {note && <span className="shrink-0 text-2xs text-muted tabular-nums">{note}</span>}
          <button
            type="button"
            tabIndex={-1}
            aria-label={t('ui.clear')}
            onClick={() => onChange('')}
            className="grid size-6 shrink-0 place-items-center rounded-md text-muted hover:text-fg [&>svg]:size-3.5"
          >
            <X />
          </button>
        </>
      )}
    </label>
  )
}
