import type { MouseEvent } from 'react'

/** How long a second click belongs to the first, for hands that are slow or shake. */
const span = 700
const distance = 8

interface Click {
  time: number
  x: number
  y: number
  button: Element | null
}
const none: Click = { time: -Infinity, x: 0, y: 0, button: null }
let [former, last] = [none, none]

// Before anything acts on it, and wherever it is: the first of two may have been on a menu or a card.
addEventListener(
  'click',
  ({ detail, timeStamp: time, clientX: x, clientY: y, target }) => {
    if (detail > 0) [former, last] = [last, { time, x, y, button: (target as Element).closest('button') }]
  },
  true,
)

/**
 * Whether a click only follows another one in the same place, and was not meant for what is there now. Buttons that
 * destroy something take none that follows: where a list closes up, the next entry's bin is now under the pointer, and
 * where a question appears, its answer. Others take no double click whose first half went elsewhere.
 */
export function isByMistake({ detail, currentTarget }: MouseEvent, danger = false) {
  if (detail === 0) return false // a key's
  const follows = last.time - former.time < span && Math.abs(last.x - former.x) < distance && Math.abs(last.y - former.y) < distance
  return follows && (danger || (detail > 1 && former.button !== currentTarget))
}

/** Whether a press is meant to close what it is beside, which the first half of a double click may only have opened. */
export const isBeside = ({ target, currentTarget, detail }: MouseEvent) => target === currentTarget && detail < 2
