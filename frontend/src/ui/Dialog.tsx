import { X } from 'lucide-react'
import { useCallback, useEffect, useId, useRef, useState, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../i18n/TranslationScope'
import { Button, IconButton } from './Button'
import { DialogErrors } from './ErrorBanner'
import { ErrorBoundary } from './ErrorBoundary'
import { useCover, useLayer, useOnTop } from './layers'

/** Plays the closing animation, then calls `onClose`, once; not when what was closing is gone before. */
export function useClosingAnimation(onClose: () => void, delay = 190) {
  const [closing, setClosing] = useState(false)
  const end = useRef(0)
  const close = useCallback(() => {
    if (end.current) return
    setClosing(true)
    end.current = window.setTimeout(onClose, delay)
  }, [onClose, delay])
  useEffect(() => () => clearTimeout(end.current), [])
  return { closing, close }
}

interface DialogProps {
  title: ReactNode
  icon?: ReactNode
  /** What stands between the title and the close button. */
  tools?: ReactNode
  width?: number
  /** It fills the window and draws much, so that nothing is drawn below it. */
  covers?: boolean
  /** Fixes the height; otherwise the content decides, up to the window's. */
  height?: string
  onClose: () => void
  /** Instead of closing when the user wants to leave: a step back, a question, or nothing. */
  onDismiss?: (close: () => void, way: 'escape' | 'backdrop' | 'button') => void
  /** Set it to close the dialog from outside, with its animation. */
  leaving?: boolean
  /** The row of buttons at the foot. */
  footer?: ReactNode | ((close: () => void) => ReactNode)
  children: ReactNode | ((close: () => void) => ReactNode)
  className?: string
}

/** Dialogs nest: one that is opened from another lies on top of it. The window's title bar stays usable. */
export function Dialog(props: DialogProps) {
  const { title, icon, tools, width = 460, covers = false, height, onClose, onDismiss, leaving, footer, children, className = 'p-5' } = props
  const t = useTranslate()
  const titleId = useId()
  const { closing, close } = useClosingAnimation(onClose)
  const dismiss = (way: 'escape' | 'backdrop' | 'button') => (onDismiss ? onDismiss(close, way) : close())
  const dismissNow = useRef(dismiss)
  useEffect(() => {
    dismissNow.current = dismiss
  })
  const overlay = useRef<HTMLDivElement>(null)
  const panel = useRef<HTMLDivElement>(null)

  useLayer(!closing, () => dismiss('escape'))
  useEffect(() => {
    if (leaving) close()
  }, [leaving, close])
  useOnTop(!closing, overlay, panel)
  useCover(covers && !closing, overlay)

  const content = (part: ReactNode | ((close: () => void) => ReactNode)) =>
    typeof part === 'function' ? part(close) : part
  return createPortal(
    <div
      ref={overlay}
      inert={closing} // what it does is done once, and what is below can be used again
      className={`fixed inset-0 top-7 z-30 grid grid-cols-1 grid-rows-1 place-items-center bg-black/45 p-6 backdrop-blur-[3px] ${closing ? 'modal-overlay-out' : 'modal-overlay'}`}
      // A press there also leaves a field, whose text counts.
      onMouseDown={event => event.target === event.currentTarget && setTimeout(() => dismissNow.current('backdrop'))}
    >
      <div
        ref={panel}
        role="dialog"
        aria-modal
        aria-labelledby={titleId}
        tabIndex={-1}
        className="modal-panel own-accent flex max-h-full max-w-full flex-col overflow-hidden rounded-dialog border border-edge shadow-pop outline-none!"
        style={{ width, height }}
      >
        <header className="flex h-13 shrink-0 items-center gap-2.5 border-b border-edge pr-3 pl-5">
          {icon && <span className="text-accent [&>svg]:size-4.5">{icon}</span>}
          <h2 id={titleId} className="mr-auto truncate text-base font-semibold text-fg">
            {title}
          </h2>
          {tools}
          <IconButton icon={<X />} title={t('common.close')} onClick={() => dismiss('button')} />
        </header>
        <DialogErrors closing={closing} />
        <div className={`menu-scroll min-h-0 flex-1 overflow-x-hidden overflow-y-auto ${className}`}>
          <ErrorBoundary>{content(children)}</ErrorBoundary>
        </div>
        {footer && (
          <footer className="flex shrink-0 items-center justify-end gap-2 border-t border-edge px-5 py-3.5">
            {content(footer)}
          </footer>
        )}
      </div>
    </div>,
    document.body,
  )
}

interface ConfirmProps {
  title: string
  children: ReactNode
  confirm: string
  cancel?: string
  danger?: boolean
  onConfirm: () => void
  onClose: () => void
}

export function ConfirmDialog({ title, children, confirm, cancel, danger, onConfirm, onClose }: ConfirmProps) {
  const t = useTranslate()
  return (
    <Dialog
      title={title}
      width={420}
      onClose={onClose}
      footer={close => (
        <>
          <Button onClick={close}>{cancel ?? t('common.cancel')}</Button>
          <Button
            variant={danger ? 'danger' : 'primary'}
            onClick={() => {
              onConfirm()
              close()
            }}
          >
            {confirm}
          </Button>
        </>
      )}
    >
      <p className="selectable text-soft">{children}</p>
    </Dialog>
  )
}
