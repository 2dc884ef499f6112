import { X } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { IconButton } from '../../ui/Button'
import { Badge } from '../../ui/Chip'

export interface Intro {
  heading: TextKey
  steps: [title: TextKey, body: TextKey][]
}

/** Explains a view once. */
export function TabIntro({ intro: { heading, steps }, onClose }: { intro: Intro; onClose: () => void }) {
  const t = useTranslate()
  return (
    <aside className="rise flex shrink-0 items-start gap-4 border-b border-edge bg-ink-850 py-3 pr-3 pl-7">
      <div className="mr-auto min-w-0">
        <h2 className="flex items-center gap-2 font-semibold text-fg">
          {t(heading)}
          <Badge tone="accent">{t('tabIntro.tip')}</Badge>
        </h2>
        <ul className="mt-1 flex flex-col gap-0.5 text-xs text-soft">
          {steps.map(([title, body]) => (
            <li key={title}>
              <strong className="font-medium text-fg">{t(title)}.</strong> {t(body)}
            </li>
          ))}
        </ul>
      </div>
      <IconButton icon={<X />} title={t('tabIntro.dismiss')} onClick={onClose} size="sm" />
    </aside>
  )
}
