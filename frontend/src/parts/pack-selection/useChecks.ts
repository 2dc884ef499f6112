import { useRef } from 'react'
import type { Selection } from '../../ui/selection'

interface Checks {
  /** The rows that show, in their order. */
  keys: readonly string[]
  chosen: ReadonlySet<string>
  partly?: ReadonlySet<string>
  onChange: (keys: readonly string[], on: boolean) => void
}

/** Lets a list tick what a record keeps. */
export function useChecks({ keys, chosen, partly, onChange }: Checks): Selection {
  const anchor = useRef('')
  return {
    chosen,
    ...(partly && { partly }),
    lasting: true,
    toggle: key => {
      anchor.current = key
      onChange([key], !chosen.has(key))
    },
    extendTo: key => {
      const to = keys.indexOf(key)
      const from = keys.includes(anchor.current) ? keys.indexOf(anchor.current) : to
      onChange(keys.slice(Math.min(from, to), Math.max(from, to) + 1), true)
    },
    all: () => onChange(keys, true),
    clear: () => onChange(keys, false),
  }
}
