import { useEffect, useState } from 'react'

/** Shows the first batch of items at once and one more with each frame, so that long lists appear without a wait. */
export function useProgressiveList<T>(items: readonly T[], batch = 48, resetKey = '') {
  const start = `${resetKey}:${batch}`
  const [shown, setShown] = useState({ start, count: batch })
  const count = shown.start === start ? shown.count : batch
  const more = count < items.length
  useEffect(() => {
    if (!more) return
    const frame = requestAnimationFrame(() => setShown({ start, count: count + batch }))
    return () => cancelAnimationFrame(frame)
  }, [more, start, count, batch])
  return { shown: items.slice(0, count), more }
}
