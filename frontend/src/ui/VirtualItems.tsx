import { defaultRangeExtractor, useVirtualizer, type Range } from '@tanstack/react-virtual'
import { memo, useCallback, useEffect, useLayoutEffect, useRef, useState, type KeyboardEvent, type MouseEvent, type ReactNode, type RefObject } from 'react'
import { clamp } from '../theme/accent'
import { CheckMark, type Checked } from './Checkbox'
import type { Selection } from './selection'

interface ItemsProps<T> {
  items: readonly T[]
  itemKey: (item: T) => string
  /** What the items are, for a screen reader. */
  label: string
  /** Draws an item. While this function stays the same, an item draws again only when it changes itself. */
  children: (item: T) => ReactNode
  /** On a click and on Enter. Controls within an item keep their clicks to themselves. */
  onOpen?: (item: T) => void
  /** Lets the user choose several: by the box, Space, Ctrl or Shift with a click, Shift with the arrows, and Ctrl+A. */
  selection?: Selection | undefined
  /** Called when the end comes near, to load more. */
  onNearEnd?: () => void
  /** Below the last item: see `ListEnd`. */
  footer?: ReactNode
  /** Margins and scrolling, instead of a view's own. */
  className?: string
}

/** Rows of any height, of which only those in sight are drawn. It scrolls by itself and fills the height it is given. */
export function VirtualList<T>({ rowHeight, ...props }: ItemsProps<T> & { /** Of most rows. */ rowHeight: number }) {
  return <VirtualItems {...props} columns={1} rowHeight={rowHeight} gap={2} />
}

interface GridProps<T> extends ItemsProps<T> {
  minWidth: number
  /** The height of a card of this width. */
  cardHeight: (width: number) => number
}

/** As VirtualList, for cards that share the width. */
export function VirtualGrid<T>({ minWidth, cardHeight, ...props }: GridProps<T>) {
  const [width, setWidth] = useState(0)
  const columns = Math.max(1, Math.floor((width + cardGap) / (minWidth + cardGap)))
  const height = Math.round(cardHeight((width - (columns - 1) * cardGap) / columns))
  return <VirtualItems {...props} columns={columns} rowHeight={height} gap={cardGap} onWidth={setWidth} cards />
}

const cardGap = 12

interface Props<T> extends ItemsProps<T> {
  columns: number
  rowHeight: number
  gap: number
  cards?: boolean
  /** Told the width that the items share. */
  onWidth?: (width: number) => void
}

/** Controls within an item, whose clicks and keys are their own. */
const controls = 'button, a, input, textarea, select, label, [role=switch], [role=dialog]'

function VirtualItems<T>(props: Props<T>) {
  const { items, itemKey, label, children, selection, onNearEnd, footer, columns, rowHeight, gap, cards, onWidth } = props
  const { className = 'view-scroll' } = props
  const scroller = useRef<HTMLDivElement>(null)
  const [wanted, setActive] = useState({ index: 0 })
  const active = clamp(wanted.index, 0, Math.max(items.length - 1, 0))
  const activeRow = Math.floor(active / columns)
  const rows = Math.ceil(items.length / columns)

  const virtual = useVirtualizer({
    count: rows,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    getItemKey: useCallback((row: number) => (cards ? row : itemKey(items[row]!)), [cards, items, itemKey]),
    gap,
    overscan: cards ? 1 : 4,
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
    // The row with the keyboard's focus stays, however far one scrolls.
    rangeExtractor: useCallback(
      (range: Range) => {
        const rows = defaultRangeExtractor(range)
        return activeRow >= range.count || rows.includes(activeRow) ? rows : [...rows, activeRow].sort((a, b) => a - b)
      },
      [activeRow],
    ),
  })
  useLayoutEffect(() => virtual.measure(), [virtual, rowHeight, columns])
  useLayoutEffect(() => {
    if (!onWidth) return
    const body = scroller.current!.firstElementChild!
    const measure = () => onWidth(body.clientWidth)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(body)
    return () => observer.disconnect()
  }, [onWidth])

  const nearEnd = (virtual.range?.endIndex ?? 0) >= rows - 4
  useEffect(() => {
    if (nearEnd) onNearEnd?.()
  }, [nearEnd, items, onNearEnd])

  const { wanted: wantsFocus, focused } = useCellFocus(scroller, active)
  const go = (to: number, extend: boolean) => {
    const index = clamp(to, 0, items.length - 1)
    if (extend && selection) {
      if (!selection.chosen.has(itemKey(items[active]!))) selection.toggle(itemKey(items[active]!))
      selection.extendTo(itemKey(items[index]!))
    }
    virtual.scrollToIndex(Math.floor(index / columns))
    wantsFocus.current = true
    setActive({ index })
  }
  const choose = (index: number, { ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent, box: boolean) => {
    const item = items[index]!
    if (selection && shiftKey) selection.extendTo(itemKey(item))
    else if (selection && (box || ctrlKey || metaKey || !props.onOpen)) selection.toggle(itemKey(item))
    else props.onOpen?.(item)
  }
  const click = (event: MouseEvent) => {
    const cell = cellOf(event)
    if (!cell || isControl(event)) return
    const index = Number(cell.dataset.cell)
    setActive({ index })
    choose(index, event, (event.target as Element).closest('[data-box]') !== null)
  }
  const press = (event: KeyboardEvent) => {
    const { key, shiftKey } = event
    const page = Math.max(1, Math.floor((scroller.current!.clientHeight - gap) / (rowHeight + gap))) * columns
    const steps: Record<string, number> = { ArrowDown: columns, ArrowUp: -columns, PageDown: page, PageUp: -page, Home: -Infinity, End: Infinity }
    if (cards) Object.assign(steps, { ArrowRight: 1, ArrowLeft: -1 })
    if (key === 'Tab') return passBy(scroller.current!, cellOf(event))
    if (event.defaultPrevented || (isControl(event) && !(key in steps && (event.target as Element).matches('button')))) return
    if (key in steps) go(active + steps[key]!, shiftKey)
    else if (key === 'Enter' || key === ' ') choose(active, event, key === ' ')
    else if (key === 'a' && (event.ctrlKey || event.metaKey) && selection && !selection.lasting) selection.all()
    else if (key === 'Escape' && selection && !selection.lasting && selection.chosen.size > 0) selection.clear()
    else return
    event.preventDefault()
    event.stopPropagation()
  }

  const some = selection !== undefined && (selection.lasting || selection.chosen.size > 0)
  return (
    <div ref={scroller} data-scrolls className={`min-h-0 flex-1 [overflow-anchor:none] ${className}`}>
      <div
        ref={virtual.containerRef}
        role="grid"
        aria-label={label}
        aria-rowcount={rows}
        aria-multiselectable={selection !== undefined}
        className="relative"
        onClick={click}
        onKeyDown={press}
        onBlur={() => (focused.current = null)}
        onFocus={event => {
          focused.current = event.target
          const cell = cellOf(event)
          if (cell && Number(cell.dataset.cell) !== active) setActive({ index: Number(cell.dataset.cell) })
        }}
      >
        {virtual.getVirtualItems().map(({ index: row, key }) => (
          <div
            key={key}
            ref={virtual.measureElement}
            data-index={row}
            role="row"
            aria-rowindex={row + 1}
            className="absolute inset-x-0 flex"
            style={cards ? { height: rowHeight, gap } : { minHeight: rowHeight }}
          >
            {items.slice(row * columns, (row + 1) * columns).map((item, column) => (
              <Cell
                key={itemKey(item)}
                item={item}
                index={row * columns + column}
                draw={children as (item: unknown) => ReactNode}
                active={row * columns + column === active}
                chosen={selection ? isChosen(selection, itemKey(item)) : null}
                some={some}
                marked={!selection?.lasting}
                width={cards ? `calc((100% - ${(columns - 1) * gap}px) / ${columns})` : undefined}
                rowHeight={rowHeight}
              />
            ))}
          </div>
        ))}
      </div>
      {footer}
    </div>
  )
}

const isChosen = ({ chosen, partly }: Selection, key: string) => (partly?.has(key) ? 'mixed' : chosen.has(key))

const cellOf = (event: { target: EventTarget }) => (event.target as Element).closest<HTMLElement>('[data-cell]')

/** Whether an event comes from a control within an item, or from a dialog that was opened there. */
function isControl(event: { target: EventTarget; currentTarget: EventTarget }) {
  const target = event.target as Element
  const list = event.currentTarget as Element
  return !list.contains(target) || list.contains(target.closest(controls)) // the list itself may lie in a dialog
}

/** Lets Tab go through the controls of one item and then on, instead of through those of all items. */
function passBy(scroller: HTMLElement, cell: HTMLElement | null) {
  const others = [...scroller.querySelectorAll<HTMLElement>('[data-cell]')].filter(other => other !== cell && !other.inert)
  others.forEach(other => (other.inert = true))
  setTimeout(() => others.forEach(other => (other.inert = false)))
}

/** Focuses the active cell once it is drawn: when asked to, and when the focused one has gone from the list. */
function useCellFocus(scroller: RefObject<HTMLDivElement | null>, active: number) {
  const wanted = useRef(false)
  const focused = useRef<Element | null>(null)
  useLayoutEffect(() => {
    const lost = focused.current?.isConnected === false
    if (wanted.current || lost) scroller.current!.querySelector<HTMLElement>(`[data-cell="${active}"]`)?.focus({ preventScroll: true })
    wanted.current = false
  })
  return { wanted, focused }
}

interface CellProps {
  item: unknown
  index: number
  draw: (item: unknown) => ReactNode
  active: boolean
  /** null: cannot be chosen. */
  chosen: Checked | null
  /** Whether any item is chosen. */
  some: boolean
  /** Whether a chosen one stands out. */
  marked: boolean
  /** Of a card; a row has the whole width. */
  width: string | undefined
  rowHeight: number
}

const looks = {
  row: 'rounded-control pr-2 hover:bg-fg/4',
  card: 'hover-lift overflow-hidden rounded-card border border-edge bg-ink-850 aria-selected:border-ambrel-500 aria-selected:ring-1 aria-selected:ring-ambrel-500',
}

const Cell = memo(function Cell({ item, index, draw, active, chosen, some, marked, width, rowHeight }: CellProps) {
  const card = width !== undefined
  return (
    <div
      role="gridcell"
      data-cell={index}
      tabIndex={active ? 0 : -1}
      aria-selected={chosen === null ? undefined : chosen === true}
      className={`group/cell relative flex min-w-0 cursor-pointer -outline-offset-2! ${card ? looks.card : `flex-1 ${looks.row} ${marked ? 'aria-selected:bg-ambrel-500/10' : ''}`}`}
      style={{ width }}
    >
      {chosen !== null && (
        <span
          data-box
          aria-hidden // Space does the same
          className={`grid place-items-center transition-opacity group-focus-visible/cell:opacity-100 group-hover/cell:opacity-100 ${card ? `absolute top-0 left-0 z-10 size-10 ${some ? '' : 'opacity-0'}` : `w-9 shrink-0 ${some ? '' : 'opacity-45'}`}`}
          style={card ? {} : { height: rowHeight }}
        >
          <CheckMark checked={chosen} />
        </span>
      )}
      <div className={`min-w-0 flex-1 ${chosen === null && !card ? 'pl-3' : ''}`}>{draw(item)}</div>
    </div>
  )
})
