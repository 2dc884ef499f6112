import { CircleCheck, RotateCw, TriangleAlert, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Button, IconButton } from './Button'
import { ProgressBar } from './ProgressBar'

interface Props {
  icon?: ReactNode
  title: ReactNode
  /** What happens at the moment, in a player's words. */
  detail?: ReactNode
  /** How far it is: "42%", "12 of 80 MB". */
  amount?: ReactNode
  /** null: it runs, and nobody knows how far it is. */
  percent: number | null
  state?: 'running' | 'done' | 'failed'
  onCancel?: () => void
  onRetry?: () => void
}

/** One of several things that take a while. It keeps its height in all of its states. */
export function ProgressRow({ icon, title, detail, amount, percent, state = 'running', onCancel, onRetry }: Props) {
  const t = useTranslate()
  return (
    <div className="flex h-14 items-center gap-3">
      <span className="shrink-0 text-muted [&>svg]:size-5">
        {state === 'done' ? <CircleCheck className="text-patina-400" /> : state === 'failed' ? <TriangleAlert className="text-danger" /> : icon}
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex gap-3">
          <span className="min-w-0 flex-1 truncate font-medium text-fg">{title}</span>
          {state === 'running' && <span className="shrink-0 text-xs text-soft tabular-nums">{amount}</span>}
        </p>
        {state === 'running' && <ProgressBar percent={percent} className="my-1" />}
        <p className={`truncate text-2xs ${state === 'failed' ? 'text-danger' : 'text-muted'}`}>{detail ?? '\u00a0'}</p>
      </div>
      {state === 'failed' && onRetry && (
        <Button size="sm" icon={<RotateCw />} onClick={onRetry}>
          {t('ui.tryAgain')}
        </Button>
      )}
      {state === 'running' && onCancel && <IconButton icon={<X />} title={t('common.cancel')} onClick={onCancel} size="sm" />}
    </div>
  )
}
