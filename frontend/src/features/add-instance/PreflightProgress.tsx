import { TriangleAlert } from 'lucide-react'
import type { TextKey } from '../../i18n/translate'
import { explain } from '../../i18n/explain'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Failure } from '../../native/errors'
import { formatBytes } from '../../native/files'
import type { PreflightProgress as Progress } from '../../native/records'
import { Button, Spinner } from '../../ui/Button'
import { EmptyState } from '../../ui/states'
import { ProgressBar } from '../../ui/ProgressBar'

const stages: Record<string, TextKey> = {
  download: 'preflight.downloading',
  optional: 'preflight.checkingOptional',
  blocked: 'preflight.checkingBlocked',
}

interface Props {
  /** The pack's name, or its file's. */
  title: string
  progress: Progress | null
  /** In place of what the progress says. */
  message?: string
}

export function PreflightProgress({ title, progress, message }: Props) {
  const t = useTranslate()
  const { stage = '', current, total } = progress ?? {}
  const percent = total ? Math.min(Math.round(((current ?? 0) / total) * 100), 100) : null
  return (
    <div aria-live="polite" className="swap-in flex h-full flex-col items-center justify-center gap-1 p-8 text-center">
      <Spinner className="mb-4 size-9 text-accent" />
      <h3 className="max-w-full truncate text-lg font-semibold text-fg">{title}</h3>
      <p className="mb-4 text-soft">{message ?? t(stages[stage] ?? 'preflight.preparing')}</p>
      <ProgressBar percent={percent} className="w-72" />
      <p className="h-5 text-2xs text-muted tabular-nums">
        {percent !== null && `${percent}% · ${formatBytes(current)} / ${formatBytes(total)}`}
      </p>
    </div>
  )
}

interface FailureProps {
  error: Failure
  onRetry: () => void
  onBack: () => void
}

export function PreflightFailure({ error, onRetry, onBack }: FailureProps) {
  const t = useTranslate()
  const explanation = explain(error)
  return (
    <EmptyState
      icon={<TriangleAlert />}
      title={t('preflight.failed')}
      text={
        <span role="alert" className="selectable wrap-anywhere">
          {explanation && <span className="mb-1 block text-fg">{t(explanation)}</span>}
          <span className={explanation && 'text-xs'}>{error.message}</span>
        </span>
      }
    >
      <Button onClick={onBack}>{t('common.back')}</Button>
      <Button variant="primary" onClick={onRetry}>
        {t('preflight.tryAgain')}
      </Button>
    </EmptyState>
  )
}
