import { ArrowUpCircle, TriangleAlert } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pushToast } from '../../state/toasts'
import type { PlayViewProps } from './props'
import { failureSummary } from './packState'

/** Says above the big button what it is about to do to the pack, and what is missing of it. */
export function PackNotice({ instance, packStatus: status, busy, running }: PlayViewProps) {
  const t = useTranslate()
  if (!status || busy || running || instance.pack.kind === 'none') return null
  const { installed_version, update_available, latest_version, complete, failed } = status
  const locked = instance.modpack_locked
  const update =
    !locked ? t('play.updateLockHint')
    : latest_version ? t('play.updateAvailableVersion', { version: latest_version })
    : t('play.updateAvailable')
  return (
    <>
      {installed_version && update_available && !instance.share && (
        <p className="relative -mb-1 flex items-center gap-2 text-soft">
          {locked ? <ArrowUpCircle className="size-4 shrink-0 text-accent" /> : <TriangleAlert className="size-4 shrink-0 text-warn" />}
          {update}
        </p>
      )}
      {!complete && failed.length > 0 && (
        <button
          type="button"
          title={t('play.filesFailedDetails')}
          onClick={() => pushToast(failureSummary(status, t), 'error')}
          className="relative -mb-1 flex items-center gap-2 text-left text-warn hover:underline"
        >
          <TriangleAlert className="size-4 shrink-0" />
          {t('play.filesFailed', { count: failed.length })}
        </button>
      )}
    </>
  )
}
