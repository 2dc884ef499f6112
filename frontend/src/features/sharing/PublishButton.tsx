import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import { gitHosts, type GitHost } from '../../native/links'
import type { PublishProgress } from '../../native/records'
import { Button, Spinner } from '../../ui/Button'
import { ProgressBar } from '../../ui/ProgressBar'
import type { Sharing } from './useSharing'
import { CloudUpload } from 'lucide-react'

const stages = { start: 'share.stageStart', writing: 'share.stageWriting', commit: 'share.stageCommit', ref: 'share.stageRef' } as const

interface Props {
  sharing: Sharing
  provider: GitHost
  size?: 'md' | 'lg'
  disabled?: boolean
  /** It has nothing to publish at the moment. */
  quiet?: boolean
  children: string
}

/** Publishes, and then tells how that goes in its place. */
export function PublishButton({ sharing, provider, size = 'md', disabled, quiet, children }: Props) {
  const { publishing, progress, publish, cancel, choice } = sharing
  const { content, isCurrent, error } = choice.useShown()
  if (publishing) return <Progress {...{ progress, provider }} onCancel={cancel} />
  return (
    <Button
      variant={quiet ? 'normal' : 'primary'}
      size={size}
      icon={<CloudUpload />}
      disabled={disabled || !isCurrent}
      busy={!content && !error}
      onClick={() => void publish({ confirmEmbedded: false })}
    >
      {children}
    </Button>
  )
}

function Progress({ progress, provider, onCancel }: { progress: PublishProgress | null; provider: GitHost; onCancel: () => void }) {
  const t = useTranslate()
  const { stage = 'start', done_bytes: done = 0, total_bytes: total = 0 } = progress ?? {}
  const moves = total > 0 && done < total
  return (
    <div className="fade-in flex w-full flex-col gap-2 rounded-control border border-edge bg-control p-3">
      <p role="status" className="flex items-center gap-2 text-xs text-fg">
        <Spinner className="size-3.5" />
        <span className="mr-auto truncate">
          {t(stages[stage as keyof typeof stages] ?? 'share.stageStart', { provider: gitHosts[provider].label })}
        </span>
        {total > 0 && <span className="shrink-0 text-muted tabular-nums">{moves ? `${formatBytes(done)} / ${formatBytes(total)}` : formatBytes(total)}</span>}
      </p>
      <ProgressBar percent={moves ? Math.round((done / total) * 100) : null} className={moves ? '' : 'animate-pulse'} />
      <button type="button" onClick={onCancel} className="self-start text-xs text-muted transition-colors hover:text-danger">
        {t('common.cancel')}
      </button>
    </div>
  )
}
