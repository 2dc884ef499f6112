import { Download, RefreshCw } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { lookForUpdate, openDownloadPage, useUpdates } from '../../state/updates'
import { Button } from '../../ui/Button'

/** Looks for a newer version, and leads to its page once there is one. */
export function UpdateCheck() {
  const t = useTranslate()
  const latest = useUpdates(state => state.latest)
  const look = async () => {
    if (!(await lookForUpdate()).available) pushToast(t('updates.upToDate'), 'success')
  }
  if (!latest?.available)
    return (
      <Button icon={<RefreshCw />} onClick={() => look().catch(showError)}>
        {t('updates.look')}
      </Button>
    )
  return (
    <Button variant="primary" icon={<Download />} title={t('updates.getTitle')} onClick={() => openDownloadPage().catch(showError)}>
      {t('updates.get', { version: latest.version })}
    </Button>
  )
}
