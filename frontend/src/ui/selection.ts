import { useMemo, useState } from 'react'

export interface Selection {
  /** The keys of the chosen items. What a filter hides is not among them, so that nothing unseen is acted upon. */
  chosen: ReadonlySet<string>
  /** Of items that stand for several things, those of which only a part is chosen. */
  partly?: ReadonlySet<string>
  toggle: (key: string) => void
  /** Chooses everything from the item that was toggled last to this one. */
  extendTo: (key: string) => void
  all: () => void
  clear: () => void
  /** For a choice that is kept: Escape and Ctrl+A then leave it alone. */
  lasting?: boolean
}

const none: ReadonlySet<string> = new Set()

/** The chosen ones of the items with these keys, given in the order in which they show. */
export function useSelection(keys: readonly string[]): Selection {
  const [{ stored }, change] = useState(() => ({ stored: none, anchor: '' }))
  return useMemo(() => {
    const shown = (stored: ReadonlySet<string>) => (stored.size === 0 ? none : new Set(keys.filter(key => stored.has(key))))
    return {
      chosen: shown(stored),
      toggle: key =>
        change(({ stored }) => {
          const next = new Set(shown(stored))
          if (!next.delete(key)) next.add(key)
          return { stored: next, anchor: key }
        }),
      extendTo: key =>
        change(({ stored, anchor }) => {
          const to = keys.indexOf(key)
          const from = keys.includes(anchor) ? keys.indexOf(anchor) : to
          const range = keys.slice(Math.min(from, to), Math.max(from, to) + 1)
          return { stored: new Set([...shown(stored), ...range]), anchor: keys[from] ?? '' }
        }),
      all: () => change(({ anchor }) => ({ stored: new Set(keys), anchor })),
      clear: () => change({ stored: none, anchor: '' }),
    }
  }, [keys, stored])
}
