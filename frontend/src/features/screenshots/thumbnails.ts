import { useEffect, useState } from 'react'
import { fileSrc } from '../../native/files'
import { call } from '../../native/transport'

/** Addresses of small copies, for as long as the page lives. */
const known = new Map<string, string>()

interface Job {
  start: () => Promise<void>
}
const queue: Job[] = []
let running = 0
const atOnce = 2

async function work() {
  if (running >= atOnce) return
  const job = queue.shift()
  if (!job) return
  running++
  await job.start()
  running--
  void work()
}

export type Thumbnail = { source: string } | 'waiting' | 'failed'

/** A copy of a picture that fits a tile, or the window when `large`. Large ones are made first; what is out of sight again, not at all. */
export function useThumbnail(path: string, large = false): Thumbnail {
  const key = `${path}|${large ? 'l' : 's'}`
  const [made, setMade] = useState<{ key: string; thumbnail: Thumbnail } | null>(null)
  useEffect(() => {
    if (known.has(key)) return
    const job = {
      start: () =>
        call('screenshot_thumb', { path, large }).then(
          file => {
            known.set(key, fileSrc(file))
            setMade({ key, thumbnail: { source: fileSrc(file) } })
          },
          () => setMade({ key, thumbnail: 'failed' }),
        ),
    }
    if (large) queue.unshift(job)
    else queue.push(job)
    void work()
    return () => {
      const at = queue.indexOf(job)
      if (at >= 0) queue.splice(at, 1)
    }
  }, [key, path, large])
  const source = known.get(key)
  if (source) return { source }
  return made?.key === key ? made.thumbnail : 'waiting'
}
