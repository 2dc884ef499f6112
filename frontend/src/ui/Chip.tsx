import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'

interface ChipProps {
  /** For a filter: whether it is on. */
  chosen?: boolean
  tabIndex?: number
  onClick: () => void
  children: ReactNode
}

/** A word to filter by. */
export const Chip = ({ chosen, tabIndex, onClick, children }: ChipProps) => (
  <button
    type="button"
    tabIndex={tabIndex}
    aria-pressed={chosen}
    onClick={event => {
      event.stopPropagation() // on a card, which has a click of its own
      onClick()
    }}
    className="max-w-full truncate rounded-full bg-fg/6 px-2 py-0.5 text-2xs text-soft transition-colors hover:bg-fg/12 hover:text-fg aria-pressed:bg-ambrel-500 aria-pressed:text-on-accent"
  >
    {children}
  </button>
)

const tones = {
  plain: 'bg-fg/8 text-soft',
  accent: 'bg-ambrel-500/13 text-accent',
  good: 'bg-patina-500/14 text-patina-400',
  warn: 'bg-warn/13 text-warn',
}

/** A word that only tells something, in a row or on a card. */
export const Badge = ({ tone = 'plain', title, children }: { tone?: keyof typeof tones; title?: string; children: ReactNode }) => (
  <span
    title={title}
    className={`inline-flex max-w-full shrink-0 items-center gap-1 truncate rounded-[5px] px-1.5 text-2xs font-medium [&>svg]:size-3 ${tones[tone]}`}
  >
    {children}
  </span>
)

/** A word that belongs to what is being edited. */
export function RemovableChip({ text, onRemove }: { text: string; onRemove: () => void }) {
  const t = useTranslate()
  return (
    <span className="flex h-5.5 max-w-full items-center gap-1 rounded-md bg-fg/8 pl-2 text-xs text-soft">
      <span className="truncate">{text}</span>
      <button
        type="button"
        aria-label={t('ui.removeNamed', { name: text })}
        onClick={onRemove}
        className="grid h-full w-5 place-items-center rounded-md text-muted hover:text-danger [&>svg]:size-3"
      >
        <X />
      </button>
    </span>
  )
}
