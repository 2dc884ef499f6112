import { SlidersHorizontal } from 'lucide-react'
import type { MouseEvent } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { IconButton } from './Button'

interface Props {
  /** How many filters are set. */
  active: number
  pressed: boolean
  onClick: (event: MouseEvent) => void
}

/** Opens the filters of a list, and says how many are set. */
export function FilterButton({ active, pressed, onClick }: Props) {
  const t = useTranslate()
  return (
    <span className="relative">
      <IconButton
        icon={<SlidersHorizontal />}
        title={t('mods.filter.button')}
        pressed={pressed}
        onClick={onClick}
        className="border border-edge bg-control"
      />
      {active > 0 && (
        <span className="pointer-events-none absolute -top-1.5 -right-1.5 grid h-4 min-w-4 place-items-center rounded-full bg-ambrel-500 px-1 text-[10px] font-semibold text-on-accent">
          {active}
        </span>
      )}
    </span>
  )
}
