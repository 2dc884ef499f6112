import { CircleCheck, Download, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useRef, useState, type RefObject } from 'react'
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

/**
 * In the corner where nothing is pressed: what scrolls ends above, dialogs have their buttons at the right, and chosen
 * rows a bar at the foot. What comes goes on top, and moves nothing.
 */
export function ToastStack() {
  const stack = useRef<HTMLDivElement>(null)
  const { toasts, side, hold, close } = useHeldToasts(stack)
  return (
    <div ref={stack} role="status" onPointerEnter={hold} className={`pointer-events-none fixed right-5 bottom-5 z-40 flex w-80 max-w-[90vw] flex-col-reverse gap-2 [body:has(main_[role=toolbar])_&]:bottom-20 [body:has([aria-modal])_&]:right-auto [body:has([aria-modal])_&]:left-5 ${side}`}>
      {toasts.map(toast => (
        <ToastCard key={toast.id} toast={toast} onClose={() => close(toast.id)} />
      ))}
    </div>
  )
}

/** While the pointer is on them, only the player closes any. */
function useHeldToasts(stack: RefObject<HTMLElement | null>) {
  const toasts = useToasts(state => state.toasts)
  const [held, setHeld] = useState<{ toasts: Toast[]; side: string } | null>(null)
  const isHeld = held !== null
  useEffect(() => {
    if (!isHeld) return
    const release = () => setHeld(null)
    const follow = ({ target }: Event) => stack.current!.contains(target as Node) || release()
    addEventListener('pointermove', follow) // a notice that was closed under the pointer never hears that it leaves
    document.documentElement.addEventListener('pointerleave', release)
    return () => {
      removeEventListener('pointermove', follow)
      document.documentElement.removeEventListener('pointerleave', release)
    }
  }, [isHeld, stack])
  const find = (all: Toast[], id: number) => all.find(toast => toast.id === id)
  return {
    toasts: held ? [...held.toasts.map(old => find(toasts, old.id) ?? old), ...toasts.filter(({ id }) => !find(held.toasts, id))] : toasts,
    side: held?.side ?? '',
    hold: () => setHeld({ toasts, side: stack.current!.offsetLeft < 100 ? 'right-auto! left-5!' : 'right-5! left-auto!' }),
    close: (id: number) => {
      dismissToast(id)
      setHeld(held && { ...held, toasts: held.toasts.filter(toast => toast.id !== id) })
    },
  }
}

function ToastCard({ toast, onClose }: { toast: Toast; onClose: () => void }) {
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
      className={`group rise-over hover-lift pointer-events-auto flex gap-3 rounded-card border bg-ink-850 p-3.5 shadow-pop ${frame} ${waits ? '[body:has([aria-modal])_&]:hidden' : ''}`}
    >
      <Icon className={`size-4.5 shrink-0 ${color} ${sticky && progress === null ? 'animate-pulse' : ''}`} />
      <div className="min-w-0 flex-1">
        <p className="selectable menu-scroll max-h-40 overflow-y-auto leading-[18px] wrap-anywhere whitespace-pre-line text-fg">
          {onOpen ? (
            <button
              type="button"
              onClick={() => {
                onClose()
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
        onClick={onClose}
        className={`-mt-1.5 -mr-1.5 ${kind === 'error' ? '' : 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100'}`}
      />
    </div>
  )
}
