import { SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { QuickSettingsPicker } from '../../parts/quick-settings/QuickSettingsPicker'
import { pinnedQuickSettings } from '../../parts/quick-settings/registry'
import { Button } from '../../ui/Button'
import { SectionCard } from '../../ui/layout'
import type { CardProps } from './card'

export function QuickSettingsCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  const [choosing, setChoosing] = useState(false)
  const pinned = pinnedQuickSettings(instance)
  return (
    <SectionCard title={t('instanceSettings.quick.title')} icon={<SlidersHorizontal />}>
      <p className="text-xs text-muted">{t('instanceSettings.quick.desc')}</p>
      {pinned.length > 0 ? (
        <ul className="flex flex-wrap gap-1.5">
          {pinned.map(({ id, label }) => (
            <li key={id} className="rounded-md bg-fg/8 px-2 py-0.5 text-xs text-soft">
              {t(label)}
            </li>
          ))}
        </ul>
      ) : (
        <p className="text-xs text-soft">{t('instanceSettings.quick.empty')}</p>
      )}
      <Button onClick={() => setChoosing(true)} className="self-start">
        {t('instanceSettings.quick.choose')}
      </Button>
      {choosing && <QuickSettingsPicker {...{ instance, onSaveInstance }} onClose={() => setChoosing(false)} />}
    </SectionCard>
  )
}
