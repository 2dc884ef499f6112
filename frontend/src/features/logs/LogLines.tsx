import { useVirtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef } from 'react'
import { levelOf, partsOf } from './log'

interface Props {
  lines: string[]
  /** Shown after the others: a line that is still being written. */
  last: string
  /** Stays at the end while lines come in, unless the user scrolled away from there. */
  follow: boolean
}

const lineHeight = 18
/** Lines are placed by the block, since placing costs time for each one of the whole log. */
const blockSize = 10

/** Draws only the lines in sight, however many there are. */
export function LogLines({ lines, last, follow }: Props) {
  const scroller = useRef<HTMLDivElement>(null)
  const total = lines.length + (last ? 1 : 0)
  const virtual = useVirtualizer({
    count: Math.ceil(total / blockSize),
    getScrollElement: () => scroller.current,
    estimateSize: index => Math.min(total - index * blockSize, blockSize) * lineHeight,
    overscan: 0,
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
        {virtual.getVirtualItems().map(({ index, start }) => (
          <div
            key={index}
            ref={virtual.measureElement}
            data-index={index}
            className="absolute inset-x-0 px-5 leading-4.5 wrap-anywhere whitespace-pre-wrap"
            style={{ top: start }}
          >
            {Array.from({ length: Math.min(total - index * blockSize, blockSize) }, (_, i) => {
              const line = lines[index * blockSize + i] ?? last
              const [before, level, rest] = partsOf(line)
              return (
                <div key={i} className={`log-${levelOf(line)}`}>
                  {level && <i>{before}</i>}
                  {level && <b>{level}</b>}
                  {rest || ' '}
                </div>
              )
            })}
          </div>
        ))}
      </div>
    </div>
  )
}
