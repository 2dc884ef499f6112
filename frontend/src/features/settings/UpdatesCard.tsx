import { RefreshCw, ScrollText } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { UpdateCheck } from '../../parts/updates/UpdateCheck'
import { useUpdates } from '../../state/updates'
import { Button } from '../../ui/Button'
import { ToggleRow } from '../../ui/fields'
import { InfoRow, SectionCard } from '../../ui/layout'
import type { SettingsEditor } from './editor'

interface Props extends SettingsEditor {
  onShowChangelog: () => void
}

export function UpdatesCard({ settings, save, onShowChangelog }: Props) {
  const t = useTranslate()
  const { version, canLook } = useUpdates()
  return (
    <SectionCard title={t('updates.title')} icon={<RefreshCw />}>
      <InfoRow label={t('updates.current')} value={version ? `v${version}` : '-'} />
      {canLook ? (
        <>
          <ToggleRow
            label={t('updates.auto')}
            description={t('updates.autoHint')}
            checked={settings.auto_update}
            onChange={auto_update => save({ auto_update })}
          />
          <div className="flex flex-wrap gap-2">
            <UpdateCheck />
            <Button icon={<ScrollText />} onClick={onShowChangelog}>
              {t('changelog.title')}
            </Button>
          </div>
        </>
      ) : (
        <p className="text-xs text-muted">{t('updates.noPlace')}</p>
      )}
    </SectionCard>
  )
}
