import { useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { recall, remember } from '../../state/remember'
import { clamp } from '../../theme/accent'

const storageKey = 'xqv-play-sidebar-w'
const narrowest = 240
const widest = 560

function storedWidth() {
  const width = Number(recall(storageKey) ?? NaN)
  return width >= narrowest && width <= widest ? width : null
}

/** The width of the side column: as the user dragged it, also in earlier sessions, or the automatic one. */
export function useColumnWidth(automatic: number) {
  const [chosen, setChosen] = useState(storedWidth)
  const choose = (wanted: number) => {
    const width = clamp(Math.round(wanted), narrowest, widest)
    setChosen(width)
    remember(storageKey, String(width))
  }
  return [chosen ?? automatic, choose] as const
}

/** The left edge of the column: dragged, or moved with the arrow keys. */
export function ColumnEdge({ width, onResize }: { width: number; onResize: (width: number) => void }) {
  const t = useTranslate()
  const drag = useRef<{ x: number; width: number } | null>(null)
  const grab = (event: PointerEvent) => {
    event.preventDefault()
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, width }
  }
  const follow = (event: PointerEvent) => drag.current && onResize(drag.current.width + drag.current.x - event.clientX)
  const press = (event: KeyboardEvent) => {
    const step = { ArrowLeft: 16, ArrowRight: -16 }[event.key]
    if (step) onResize(width + step)
  }
  return (
    <div
      role="separator"
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={narrowest}
      aria-valuemax={widest}
      aria-label={t('sidebar.resize')}
      title={t('sidebar.resize')}
      tabIndex={0}
      onPointerDown={grab}
      onPointerMove={follow}
      onPointerUp={() => (drag.current = null)}
      onKeyDown={press}
      className="group flex w-4 shrink-0 cursor-col-resize touch-none justify-center py-7 outline-none!"
    >
      <span className="w-0.5 rounded-full transition-colors group-hover:bg-fg/30 group-focus-visible:bg-ambrel-500 group-active:bg-ambrel-500" />
    </div>
  )
}
