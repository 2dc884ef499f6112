import { ArrowUpCircle, TriangleAlert } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ModpackStatus } from '../../native/records'
import { useNewerVersion } from '../../parts/pack-source/usePackVersion'
import { pushToast } from '../../state/toasts'
import { Button } from '../../ui/Button'
import type { PlayViewProps } from './props'
import { hasUpdate, missingFiles } from './packState'

/** Says above the big button what it is about to do to the pack, and what is missing of it. */
export function PackNotice({ instance, packStatus: status, busy, running, onUpdatePack, onRetryPack, onGoOnWithout }: PlayViewProps) {
  const t = useTranslate()
  const newer = useNewerVersion(instance, status)
  // A game may have started with the version from before an update that has stopped.
  if (!status || busy || (running && !status.stopped)) return null
  const { installed_version, latest_version } = status
  const locked = instance.modpack_locked
  const outdated = !!installed_version && hasUpdate(instance, status)
  const stays = outdated && !locked // and its source only has the files of the next version
  const update =
    !locked ? t('play.updateLockHint')
    : latest_version ? t('play.updateAvailableVersion', { version: latest_version })
    : t('play.updateAvailable')
  return (
    <>
      {outdated && (
        <p className="relative -mb-1 flex items-center gap-2 text-soft">
          {locked ? <ArrowUpCircle className="size-4 shrink-0 text-accent" /> : <TriangleAlert className="size-4 shrink-0 text-warn" />}
          {update}
        </p>
      )}
      {newer && !running && (
        <p className="relative -my-1 flex items-center gap-2 text-soft">
          <ArrowUpCircle className="size-4 shrink-0 text-accent" />
          {t('play.newerVersion', { version: newer.version_number })}
          <Button variant="quiet" size="sm" onClick={() => onUpdatePack(newer.version_id)}>
            {t('quickSettings.update')}
          </Button>
        </p>
      )}
      <MissingFiles status={stays ? { ...status, stopped: null } : status} onRetry={stays || running ? null : onRetryPack} onGoOn={onGoOnWithout} />
    </>
  )
}

interface MissingFilesProps {
  status: ModpackStatus
  onRetry: (() => void) | null
  onGoOn: () => void
}

/** What the pack is played without, or cannot be installed without before the player agrees. */
function MissingFiles({ status, onRetry, onGoOn }: MissingFilesProps) {
  const t = useTranslate()
  const { stopped } = status
  const missing = missingFiles(status, t)
  if (missing.length === 0) return null
  const count = missing.reduce((sum, group) => sum + group.count, 0)
  const text = t(stopped ? 'play.filesAwaited' : 'play.filesFailed', { count })
  const details = [text, ...missing.map(({ reason, names, count }) => `• ${count}× ${reason}\n   ${names}`)].join('\n')
  return (
    <div className="relative -my-1">
      <p className="flex items-center gap-2">
        <button
          type="button"
          title={t('play.filesFailedDetails')}
          onClick={() => pushToast(details, 'error')}
          className="flex items-center gap-2 text-left text-warn hover:underline"
        >
          <TriangleAlert className="size-4 shrink-0" />
          {text}
        </button>
        {onRetry && (
          <Button variant="quiet" size="sm" onClick={onRetry}>
            {t('ui.tryAgain')}
          </Button>
        )}
        {onRetry && stopped?.can_go_on && (
          <Button variant="quiet" size="sm" onClick={onGoOn}>
            {t('play.goOnWithout')}
          </Button>
        )}
      </p>
      {stopped && (
        <ul className="ml-6 text-xs text-soft">
          {missing.slice(0, 3).map(({ reason, names }) => (
            <li key={reason} title={`${names}: ${reason}`} className="truncate">
              {reason}: {names}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
