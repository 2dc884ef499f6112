import type { MouseEvent } from 'react'

/** How long a second click belongs to the first, for hands that are slow or shake. */
const span = 700
const distance = 8
let last = { time: -Infinity, x: 0, y: 0 }

/**
 * Whether a click only follows another one in the same place. Buttons that destroy something do nothing then: where a
 * list closes up, the next entry's bin is now under the pointer, and where a question appears, its answer.
 */
export function followsClick({ detail, timeStamp, clientX, clientY }: MouseEvent) {
  if (detail === 0) return false // a key's
  const follows =
    timeStamp - last.time < span && Math.abs(clientX - last.x) < distance && Math.abs(clientY - last.y) < distance
  last = { time: timeStamp, x: clientX, y: clientY }
  return follows
}
