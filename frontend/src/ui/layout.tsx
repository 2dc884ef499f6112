import { RotateCcw } from 'lucide-react'
import { Children, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { IconButton } from './Button'

interface ViewProps {
  title: ReactNode
  subtitle?: ReactNode
  /** Before the title: a back button or a picture. */
  lead?: ReactNode
  /** At the title's end. */
  actions?: ReactNode
  /** What is below the heading: "scrolls" as a whole, or is a column of parts that scroll by themselves, such as lists. */
  body?: 'scrolls' | 'column'
  /** The chosen tab of a view that has some: each begins at its top. */
  tab?: string
  /** Keeps lines of text and forms from growing as wide as a large window. */
  narrow?: boolean
  children: ReactNode
}

/** A view with its heading. */
export function View({ title, subtitle, lead, actions, body = 'scrolls', tab, narrow, children }: ViewProps) {
  const width = narrow ? 'mx-auto w-full max-w-[1120px]' : ''
  return (
    <section className="flex h-full flex-col">
      <header className={`flex min-h-20 shrink-0 items-center gap-3 px-7 pt-6 pb-4 ${width}`}>
        {lead}
        <div className="min-w-0 flex-1">
          <h1 className="truncate text-2xl font-semibold tracking-tight text-fg">{title}</h1>
          {subtitle && <p className="text-xs text-muted">{subtitle}</p>}
        </div>
        {actions}
      </header>
      {body === 'column' ? (
        <div className="flex min-h-0 flex-1 flex-col">{children}</div>
      ) : (
        <div key={tab} data-scrolls className="view-scroll min-h-0 flex-1">
          {narrow ? <div className="mx-auto max-w-[1064px]">{children}</div> : children}
        </div>
      )}
    </section>
  )
}

interface CardProps {
  title: ReactNode
  icon?: ReactNode
  onReset?: (() => void) | undefined
  resetTitle?: string
  children: ReactNode
}

export function SectionCard({ title, icon, onReset, resetTitle, children }: CardProps) {
  const t = useTranslate()
  return (
    <section className="rounded-card border border-edge bg-ink-850 p-5 shadow-card">
      <header className="mb-4 flex h-6 items-center gap-2.5">
        {icon && <span className="text-accent [&>svg]:size-4">{icon}</span>}
        <h2 className="mr-auto truncate text-sm font-semibold text-fg">{title}</h2>
        {onReset && (
          <IconButton icon={<RotateCcw />} title={resetTitle ?? t('ui.resetSection')} onClick={onReset} size="sm" />
        )}
      </header>
      <div className="flex flex-col gap-4">{children}</div>
    </section>
  )
}

/** Deals its children to the left and the right column in turn. A missing one keeps its turn: when it comes, nothing moves. */
export function TwoColumnLayout({ children }: { children: ReactNode }) {
  const column = (side: number) => (
    <div className="flex min-w-0 flex-col gap-4">{Children.map(children, (card, index) => index % 2 === side && card)}</div>
  )
  return (
    <div className="grid grid-cols-2 items-start gap-4">
      {column(0)}
      {column(1)}
    </div>
  )
}

export function InfoRow({ label, value }: { label: ReactNode; value: ReactNode }) {
  return (
    <div className="flex items-baseline justify-between gap-4 text-xs">
      <span className="shrink-0 text-muted">{label}</span>
      <span className="selectable truncate text-fg tabular-nums">{value}</span>
    </div>
  )
}

/** Hidden content is clipped, not removed. */
export function Collapsible({ open, children }: { open: boolean; children: ReactNode }) {
  return (
    <div
      inert={!open}
      className={`grid transition-[grid-template-rows] duration-300 ease-out-soft ${open ? 'grid-rows-[1fr]' : 'grid-rows-[0fr]'}`}
    >
      <div className="min-h-0 overflow-hidden">{children}</div>
    </div>
  )
}

export const Skeleton = ({ className = 'h-4 w-full' }: { className?: string }) => (
  <div aria-hidden className={`skeleton ${className}`} />
)

export const KeyCap = ({ children }: { children: ReactNode }) => (
  <kbd className="rounded-[5px] border border-edge bg-ink-800 px-1.5 font-mono text-[10px] leading-4 text-muted">
    {children}
  </kbd>
)

export const BrandLogo = ({ size = 28 }: { size?: number }) => (
  <img src="/Vornick-logo.png" alt="Vornick" width={size} height={size} />
)
