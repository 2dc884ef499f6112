import { Search, X } from 'lucide-react'
import { useRef } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { IconButton, Spinner } from '../../ui/Button'

interface Props {
  value: string
  onChange: (text: string) => void
  placeholder: string
  busy: boolean
}

/** Ready for typing when it appears. */
export function SearchField({ value, onChange, placeholder, busy }: Props) {
  const t = useTranslate()
  const input = useRef<HTMLInputElement>(null)
  const clear = () => {
    onChange('')
    input.current!.focus()
  }
  return (
    <div className="relative min-w-0 grow">
      <span className="pointer-events-none absolute inset-y-0 left-2.5 grid w-4 place-items-center text-muted">
        {busy ? <Spinner className="size-3.5" /> : <Search className="size-4" />}
      </span>
      <input
        ref={input}
        autoFocus
        value={value}
        onChange={event => onChange(event.target.value)}
        placeholder={placeholder}
        aria-label={placeholder}
        spellCheck={false}
        className="field w-full px-9"
      />
      {value !== '' && (
        <IconButton icon={<X />} title={t('ui.clear')} size="sm" onClick={clear} className="absolute top-0.5 right-0.5" />
      )}
    </div>
  )
}
