import { CircleCheck, Download, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { dismissToast, fades, useToasts, type Toast, type ToastKind } from '../state/toasts'
import { IconButton } from '../ui/Button'
import { ProgressBar } from '../ui/ProgressBar'

const looks: Record<ToastKind, { icon: typeof Info; color: string; frame: string }> = {
  success: { icon: CircleCheck, color: 'text-patina-400', frame: 'border-patina-500/40' },
  error: { icon: TriangleAlert, color: 'text-danger', frame: 'border-danger/40' },
  info: { icon: Info, color: 'text-muted', frame: 'border-edge' },
  progress: { icon: Download, color: 'text-accent', frame: 'border-ambrel-500/40' },
}

/** In the corner where nothing is pressed: what scrolls ends above, dialogs have their buttons at the right, and chosen rows a bar at the foot. */
export function ToastStack() {
  const toasts = useToasts(state => state.toasts)
  return (
    <div role="status" className="pointer-events-none fixed right-5 bottom-5 z-40 flex w-80 max-w-[90vw] flex-col gap-2 [body:has(main_[role=toolbar])_&]:bottom-20 [body:has([aria-modal])_&]:right-auto [body:has([aria-modal])_&]:left-5">
      {toasts.map(toast => (
        <ToastCard key={toast.id} toast={toast} />
      ))}
    </div>
  )
}

function ToastCard({ toast }: { toast: Toast }) {
  const t = useTranslate()
  const { id, kind, message, progress, onCancel, waits, onOpen } = toast
  const { icon: Icon, color, frame } = looks[kind]
  const sticky = kind === 'progress'
  const timer = useRef<number>(undefined)
  const stopTimer = () => clearTimeout(timer.current)
  const startTimer = (delay: number) => {
    stopTimer()
    if (fades(kind)) timer.current = window.setTimeout(dismissToast, delay, id)
  }
  useEffect(() => {
    if (!fades(kind)) return
    timer.current = window.setTimeout(dismissToast, 4500, id)
    return () => clearTimeout(timer.current)
  }, [kind, id])

  return (
    <div
      onMouseEnter={stopTimer}
      onMouseLeave={() => startTimer(2500)}
      className={`group rise hover-lift pointer-events-auto flex gap-3 rounded-card border bg-ink-850 p-3.5 shadow-pop ${frame} ${waits ? '[body:has([aria-modal])_&]:hidden' : ''}`}
    >
      <Icon className={`size-4.5 shrink-0 ${color} ${sticky && progress === null ? 'animate-pulse' : ''}`} />
      <div className="min-w-0 flex-1">
        <p className="selectable menu-scroll max-h-40 overflow-y-auto leading-[18px] wrap-anywhere whitespace-pre-line text-fg">
          {onOpen ? (
            <button
              type="button"
              onClick={() => {
                dismissToast(id)
                onOpen()
              }}
              className="text-left underline decoration-fg/35 underline-offset-2 hover:decoration-current"
            >
              {message}
            </button>
          ) : (
            message
          )}
          {sticky && progress !== null && <span className="text-muted tabular-nums"> {progress}%</span>}
        </p>
        {sticky && <ProgressBar percent={progress ?? null} className="mt-2.5" />}
        {onCancel && (
          <button type="button" onClick={onCancel} className="mt-2 text-xs text-muted hover:text-fg">
            {t('common.cancel')}
          </button>
        )}
      </div>
      <IconButton
        icon={<X />}
        title={t('common.close')}
        size="sm"
        onClick={() => dismissToast(id)}
        className={`-mt-1.5 -mr-1.5 ${kind === 'error' ? '' : 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100'}`}
      />
    </div>
  )
}
