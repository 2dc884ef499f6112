import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { call } from '../../native/transport'
import { LogSearch, LogText } from './log'

const pause = 250
const none: string[] = []

/** The log of an instance's last game; a live one grows. Null until it was read. */
export function useLog(instanceId: string, live: boolean): LogText | null {
  // The text changes in place, so that what is there already is never copied: each change wraps it anew.
  const [log, setLog] = useState<{ text: LogText } | null>(null)

  useEffect(() => {
    let open = true
    let timer: number
    let offset = 0
    let loaded = false
    const text = new LogText()
    const read = async () => {
      const tail = await call('tail_log', { instanceId, offset }).catch(() => null)
      if (!open) return
      if (tail) {
        text.append(tail)
        offset = tail.offset
      }
      // A long log comes in pieces. At first they show together.
      const ended = !tail?.content
      if (ended ? !loaded || tail?.reset : loaded) setLog({ text })
      loaded ||= ended
      if (!ended || live) timer = window.setTimeout(read, ended ? pause : 0)
    }
    void read()
    return () => {
      open = false
      clearTimeout(timer)
      setLog(null)
    }
  }, [instanceId, live])

  return log?.text ?? null
}

/** The lines that hold a text. On a long log they turn up little by little, until `ended`. */
export function useSearch(log: LogText | null, query: string): LogSearch {
  const search = useMemo(() => new LogSearch(query), [query])
  const [, setSteps] = useState(0)
  const lines = log?.lines ?? none
  const { length } = lines
  useLayoutEffect(() => {
    if (!query) return
    let timer: number
    let shown = -Infinity
    const look = () => {
      search.advance(lines)
      if (search.ended || performance.now() - shown > 100) {
        setSteps(steps => steps + 1)
        shown = performance.now()
      }
      if (!search.ended) timer = window.setTimeout(look)
    }
    look()
    return () => clearTimeout(timer)
  }, [query, search, lines, length])
  return search
}
