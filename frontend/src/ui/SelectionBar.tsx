import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Button, IconButton } from './Button'
import type { Selection } from './selection'

/** What can be done with the chosen rows, at the foot of their list. It is there only while some are chosen. */
export function SelectionBar({ selection, children }: { selection: Selection; children: ReactNode }) {
  const t = useTranslate()
  const { size } = selection.chosen
  if (size === 0) return null
  return (
    <div
      role="toolbar"
      aria-label={t('ui.selected', { count: size })}
      className="reveal-down mx-7 mb-4 flex shrink-0 items-center gap-2 rounded-card border border-ambrel-500/40 bg-control py-2 pr-3 pl-2 shadow-pop"
    >
      <IconButton icon={<X />} title={t('ui.selectNone')} onClick={selection.clear} size="sm" />
      <span role="status" className="font-medium text-fg tabular-nums">
        {t('ui.selected', { count: size })}
      </span>
      <Button variant="quiet" size="sm" onClick={selection.all} className="mr-auto">
        {t('ui.selectAll')}
      </Button>
      {children}
    </div>
  )
}
