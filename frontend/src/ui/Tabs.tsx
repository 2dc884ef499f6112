import type { ReactNode } from 'react'
import { SegmentedControl, type Segment } from './SegmentedControl'

interface TabBarProps<T extends string> {
  /** Names the panel; unique in the view. */
  id: string
  value: T
  onChange: (id: T) => void
  tabs: readonly (Segment<T> & { /** Shown after the label. */ count?: number | undefined })[]
  size?: 'sm' | 'md'
  className?: string
}

/** Switches what the `TabPanel` of the same id shows, wherever that stands. */
export function TabBar<T extends string>({ id, tabs, ...rest }: TabBarProps<T>) {
  const options = tabs.map(({ count, label, ...tab }) => ({
    ...tab,
    label:
      count === undefined ? label : (
        <>
          {label} <span className="text-2xs text-muted tabular-nums">{count}</span>
        </>
      ),
  }))
  return <SegmentedControl {...rest} options={options} panel={id} />
}

/** Starts anew, at its top, with each tab. */
export const TabPanel = ({ id, tab, className = '', children }: { id: string; tab: string; className?: string; children: ReactNode }) => (
  <div key={tab} role="tabpanel" id={id} aria-labelledby={`${id}-${tab}`} className={`fade-in ${className}`}>
    {children}
  </div>
)
