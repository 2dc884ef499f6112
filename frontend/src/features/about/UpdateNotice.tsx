import { Rocket, X } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { UpdateInfo } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'

interface Props {
  latest: UpdateInfo
  onShowNotes: () => void
  /** Leads to where the new version is to be had. */
  onGet: () => Promise<unknown>
  onClose: () => void
}

/** Tells of a newer version, and leaves the rest to the user. */
export function UpdateNotice({ latest, onShowNotes, onGet, onClose }: Props) {
  const t = useTranslate()
  return (
    <aside
      role="status"
      className="rise flex shrink-0 items-center gap-2 border-b border-edge bg-ink-850 py-2 pr-3 pl-5"
    >
      <Rocket className="mr-1 size-4 shrink-0 text-accent" />
      <p className="mr-auto min-w-0 text-fg">{t('updates.found', { version: latest.version })}</p>
      {latest.notes && <Button size="sm" variant="quiet" onClick={onShowNotes}>{t('changelog.whatsNew')}</Button>}
      <Button size="sm" title={t('updates.getTitle')} onClick={onGet}>
        {t('updates.openPage')}
      </Button>
      <IconButton icon={<X />} title={t('updates.later')} onClick={onClose} size="sm" />
    </aside>
  )
}
