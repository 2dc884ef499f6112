import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useRef, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../i18n/TranslationScope'
import { useClosingAnimation } from './Dialog'
import { DialogErrors } from './ErrorBanner'
import { useLayer, useOnTop } from './layers'

interface Props {
  label: string
  /** Above the picture; its controls keep their clicks. */
  header?: ReactNode
  /** Shows the next (1) or previous (-1) picture. Missing when there is only one. */
  onStep?: ((by: 1 | -1) => void) | undefined
  onClose: () => void
  children: ReactNode
}

/** A picture as large as the window. The arrow keys go to the others; Escape and a press beside it close it. */
export function Lightbox({ label, header, onStep, onClose, children }: Props) {
  const t = useTranslate()
  const overlay = useRef<HTMLDivElement>(null)
  const { closing, close } = useClosingAnimation(onClose)
  useLayer(!closing, close)
  useOnTop(!closing, overlay)

  const arrow = (by: 1 | -1, title: string, icon: ReactNode) => (
    <button
      type="button"
      title={title}
      aria-label={title}
      onClick={() => onStep?.(by)}
      className={`absolute top-1/2 grid size-11 -translate-y-1/2 place-items-center rounded-full bg-black/60 text-white transition-colors hover:bg-black/85 ${by < 0 ? 'left-4' : 'right-4'}`}
    >
      {icon}
    </button>
  )
  return createPortal(
    <div
      ref={overlay}
      inert={closing}
      role="dialog"
      aria-modal
      aria-label={label}
      tabIndex={-1}
      onKeyDown={event => {
        if (event.key === 'ArrowLeft') onStep?.(-1)
        if (event.key === 'ArrowRight') onStep?.(1)
      }}
      className={`theme-dark fixed inset-0 top-7 z-40 flex flex-col bg-[#0a0a0a] text-fg outline-none! ${closing ? 'fade-out' : 'fade-in'}`}
    >
      {header && <header className="flex shrink-0 items-center gap-2 px-5 py-3">{header}</header>}
      <DialogErrors closing={closing} />
      <div
        className="relative grid min-h-0 flex-1 grid-cols-1 grid-rows-1 place-items-center p-6"
        onClick={event => event.target === event.currentTarget && close()}
      >
        {children}
        {onStep && arrow(-1, t('browse.previous'), <ChevronLeft />)}
        {onStep && arrow(1, t('browse.next'), <ChevronRight />)}
      </div>
    </div>,
    document.body,
  )
}
