import { ChevronLeft, LoaderCircle, Star } from 'lucide-react'
import { useRef, useState, type MouseEvent, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'

export const Spinner = ({ className = 'size-4' }: { className?: string }) => (
  <LoaderCircle aria-hidden className={`animate-spin ${className}`} />
)

type OnClick = (event: MouseEvent) => unknown

/** The second half of a double click does not begin the same work again, which may have ended in between. */
function useOnce(act: OnClick | undefined): OnClick {
  const begun = useRef(false)
  return event => {
    if (begun.current && event.detail > 1) return
    const result = act?.(event)
    begun.current = result instanceof Promise
    return result
  }
}

interface ButtonProps {
  /** primary: the one main action of a view or dialog. quiet: within a line of text or a row. */
  variant?: 'normal' | 'primary' | 'danger' | 'running' | 'quiet'
  /** xl: for the play button alone. */
  size?: 'sm' | 'md' | 'lg' | 'xl'
  icon?: ReactNode
  title?: string | undefined
  disabled?: boolean | undefined
  /** Shows a spinner and takes no clicks. It does so by itself while a promise of `onClick` is pending. */
  busy?: boolean | undefined
  onClick?: OnClick | undefined
  /** Sends the form that it stands in. */
  submit?: boolean
  className?: string
  children: ReactNode
}

const variants = {
  normal: 'border border-edge bg-control text-fg shadow-card hover:not-disabled:bg-ink-700',
  primary: 'ambrel-btn font-semibold',
  danger:
    'border border-danger/35 bg-danger/10 text-danger hover:not-disabled:border-danger/60 hover:not-disabled:bg-danger/20',
  running: 'border border-patina-500/40 bg-patina-500/12 text-patina-400',
  quiet: 'text-soft hover:not-disabled:bg-fg/7 hover:not-disabled:text-fg',
}
const sizes = {
  sm: 'h-7 gap-1.5 px-2.5 text-xs [&>svg]:size-3.5',
  md: 'h-8 gap-2 px-3.5 text-sm [&>svg]:size-4',
  lg: 'h-10 gap-2 px-5 text-base [&>svg]:size-4.5',
  xl: 'h-13 min-w-52 gap-2.5 px-7 text-lg [&>svg]:size-5',
}

export function Button(props: ButtonProps) {
  const { variant = 'normal', size = 'md', icon, title, disabled, busy, onClick, submit, className = '', children } = props
  const [pending, setPending] = useState(false)
  const working = busy || pending
  const act = useOnce(onClick)
  const click = (event: MouseEvent) => {
    if (working || (variant === 'danger' && event.detail > 1)) return event.preventDefault() // of a form: it is not sent twice
    const result = act(event)
    if (!(result instanceof Promise)) return
    setPending(true)
    void result.finally(() => setPending(false))
  }
  return (
    <button
      type={submit ? 'submit' : 'button'}
      title={title}
      disabled={disabled}
      aria-disabled={working} // a disabled button would lose the focus
      aria-busy={working}
      onClick={click}
      className={`pressable inline-flex shrink-0 items-center justify-center rounded-control font-medium whitespace-nowrap transition-colors disabled:not-aria-busy:opacity-50 aria-busy:opacity-80 ${variants[variant]} ${sizes[size]} ${working && !icon ? 'relative [-webkit-text-fill-color:transparent]' : ''} ${className}`}
    >
      {/* In place of the icon or the text: the button keeps its width. */}
      {working ? <Spinner className={icon ? 'size-4' : 'absolute size-4'} /> : icon}
      {children}
    </button>
  )
}

interface IconButtonProps {
  icon: ReactNode
  /** Also what a screen reader says. */
  title: string
  onClick: OnClick
  disabled?: boolean | undefined
  /** For a switch: whether it is on. */
  pressed?: boolean
  danger?: boolean
  size?: 'sm' | 'md'
  className?: string
}

export function IconButton(props: IconButtonProps) {
  const { icon, title, onClick, disabled, pressed, danger, size = 'md', className = '' } = props
  const act = useOnce(onClick)
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      aria-pressed={pressed}
      disabled={disabled}
      onClick={act}
      className={`pressable grid shrink-0 place-items-center rounded-control text-muted transition-colors hover:not-disabled:bg-fg/8 disabled:opacity-40 aria-pressed:text-accent ${danger ? 'hover:not-disabled:text-danger' : 'hover:not-disabled:text-fg'} ${size === 'sm' ? 'size-7 [&>svg]:size-3.5' : 'size-8 [&>svg]:size-4'} ${className}`}
    >
      {icon}
    </button>
  )
}

export function BackButton({ onClick, title, disabled }: { onClick: () => void; title: string; disabled?: boolean }) {
  return (
    <IconButton
      icon={<ChevronLeft />}
      title={title}
      onClick={onClick}
      disabled={disabled}
      className="border border-edge bg-control"
    />
  )
}

interface StarButtonProps {
  starred: boolean
  onClick: () => void
  size?: number
  title?: string
}

export function StarButton({ starred, onClick, size = 14, title }: StarButtonProps) {
  const t = useTranslate()
  const label = title ?? t(starred ? 'ui.unstar' : 'ui.star')
  return (
    <IconButton
      icon={<Star style={{ width: size, height: size }} fill={starred ? 'currentColor' : 'none'} />}
      title={label}
      pressed={starred}
      size="sm"
      onClick={event => {
        event.stopPropagation()
        onClick()
      }}
    />
  )
}
