import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef } from 'react'
import { levelOf } from './log'

interface Props {
  lines: string[]
  /** Shown after the others: a line that is still being written. */
  last: string
  /** Stays at the end while lines come in, unless the user scrolled away from there. */
  follow: boolean
}

const lineHeight = 18

/** Draws only the lines in sight, however many there are. */
export function LogLines({ lines, last, follow }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const virtual = useVirtualizer({
    count: lines.length + (last ? 1 : 0),
    getScrollElement: () => scroller.current,
    estimateSize: () => lineHeight,
    overscan: 6,
    paddingStart: 12,
    paddingEnd: 12,
    anchorTo: follow ? 'end' : 'start',
    followOnAppend: follow,
    scrollEndThreshold: 40,
  })
  useLayoutEffect(() => {
    if (follow) virtual.scrollToEnd()
  }, [virtual, follow])
  return (
    <div ref={scroller} tabIndex={0} className="menu-scroll selectable min-h-0 flex-1 overflow-y-auto -outline-offset-2!">
      <div className="relative font-mono text-xs" style={{ height: virtual.getTotalSize() }}>
        {virtual.getVirtualItems().map(({ index, start }) => {
          const line = lines[index] ?? last
          return (
            <div
              key={index}
              ref={virtual.measureElement}
              data-index={index}
              className={`log-${levelOf(line)} absolute inset-x-0 px-5 leading-4.5 wrap-anywhere whitespace-pre-wrap`}
              style={{ top: start }}
            >
              {line || ' '}
            </div>
          )
        })}
      </div>
    </div>
  )
}
