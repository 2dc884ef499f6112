import { useEffect, useState } from 'react'

/** Shows the first batch of items at once and one more with each frame, so that long lists appear without a wait. */
export function useProgressiveList<T>(items: readonly T[], batch = 48, resetKey = '') {
  const start = `${resetKey}:${batch}`
  const [shown, setShown] = useState({ start, count: batch })
  const count = shown.start === start ? shown.count : batch
  const more = count < items.length
  useEffect(() => {
    if (!more) return
    let timer: number
    // Within the frame it would delay what is there already.
    const frame = requestAnimationFrame(() => (timer = window.setTimeout(() => setShown({ start, count: count + batch }))))
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [more, start, count, batch])
  return { shown: items.slice(0, count), more }
}
