import { ChevronDown } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { Collapsible } from '../../ui/layout'

interface CardProps {
  title: string
  selected?: boolean
  onClick: () => void
  /** Lies on the card and takes its own clicks. */
  tools?: ReactNode
  children: ReactNode
}

export const SkinCard = ({ title, selected = false, onClick, tools, children }: CardProps) => (
  <div
    className={`group/card hover-lift relative h-[210px] overflow-hidden rounded-card border bg-ink-850 ${selected ? 'border-ambrel-500 ring-1 ring-ambrel-500' : 'border-edge'}`}
  >
    <button type="button" title={title} aria-label={title} onClick={onClick} className="absolute inset-0 rounded-card -outline-offset-2!">
      {children}
    </button>
    {tools}
  </div>
)

export const SkinName = ({ children }: { children: string }) => (
  <span className="absolute inset-x-0 bottom-0 truncate bg-linear-to-t from-ink-850 from-45% to-transparent px-2 pt-7 pb-2 text-center text-xs text-fg">
    {children}
  </span>
)

/** A titled grid of cards that can be folded. */
export function SkinSection({ title, count, children }: { title: string; count: number; children: ReactNode }) {
  const [open, setOpen] = useState(true)
  return (
    <section>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex h-9 items-center gap-2 rounded-control pr-2 text-sm font-semibold text-fg"
      >
        <ChevronDown className={`size-4 text-muted transition-transform ${open ? '' : '-rotate-90'}`} />
        {title}
        <span className="text-2xs font-normal text-muted tabular-nums">{count}</span>
      </button>
      <Collapsible open={open}>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(140px,1fr))] gap-3 px-0.5 pt-1 pb-5">{children}</div>
      </Collapsible>
    </section>
  )
}
