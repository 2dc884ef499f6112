import { ArrowUpCircle, TriangleAlert } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { useNewerVersion } from '../../parts/pack-source/usePackVersion'
import { pushToast } from '../../state/toasts'
import { Button } from '../../ui/Button'
import type { PlayViewProps } from './props'
import { failureSummary, hasUpdate } from './packState'

/** Says above the big button what it is about to do to the pack, and what is missing of it. */
export function PackNotice({ instance, packStatus: status, busy, running, onUpdatePack, onRetryPack }: PlayViewProps) {
  const t = useTranslate()
  const newer = useNewerVersion(instance, status)
  if (!status || busy || running) return null
  const { installed_version, latest_version, failed } = status
  const locked = instance.modpack_locked
  const update =
    !locked ? t('play.updateLockHint')
    : latest_version ? t('play.updateAvailableVersion', { version: latest_version })
    : t('play.updateAvailable')
  return (
    <>
      {installed_version && hasUpdate(instance, status) && (
        <p className="relative -mb-1 flex items-center gap-2 text-soft">
          {locked ? <ArrowUpCircle className="size-4 shrink-0 text-accent" /> : <TriangleAlert className="size-4 shrink-0 text-warn" />}
          {update}
        </p>
      )}
      {newer && (
        <p className="relative -my-1 flex items-center gap-2 text-soft">
          <ArrowUpCircle className="size-4 shrink-0 text-accent" />
          {t('play.newerVersion', { version: newer.version_number })}
          <Button variant="quiet" size="sm" onClick={() => onUpdatePack(newer.version_id)}>
            {t('quickSettings.update')}
          </Button>
        </p>
      )}
      {failed.length > 0 && (
        <p className="relative -my-1 flex items-center gap-2">
          <button
            type="button"
            title={t('play.filesFailedDetails')}
            onClick={() => pushToast(failureSummary(status, t), 'error')}
            className="flex items-center gap-2 text-left text-warn hover:underline"
          >
            <TriangleAlert className="size-4 shrink-0" />
            {t('play.filesFailed', { count: failed.length })}
          </button>
          <Button variant="quiet" size="sm" onClick={onRetryPack}>
            {t('ui.tryAgain')}
          </Button>
        </p>
      )}
    </>
  )
}
