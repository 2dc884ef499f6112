import type { ReactNode } from 'react'

interface Props {
  /** A VirtualList or VirtualGrid and what belongs to it, from top to bottom. */
  list: ReactNode
  /** About the open item; null leaves the whole width to the list. */
  details: ReactNode
  /** What the details are about, for a screen reader. */
  label: string
  width?: number
}

/** A list, and beside it what there is to see and do about its open item. */
export const ListWithDetails = ({ list, details, label, width = 320 }: Props) => (
  <div className="flex min-h-0 flex-1">
    <div className="flex min-w-0 flex-1 flex-col">{list}</div>
    {details !== null && (
      <aside
        aria-label={label}
        className="swap-in menu-scroll mr-7 mb-7 shrink-0 self-start overflow-y-auto rounded-card border border-edge bg-ink-850 shadow-card"
        style={{ width, maxHeight: 'calc(100% - 28px)' }}
      >
        {details}
      </aside>
    )}
  </div>
)
