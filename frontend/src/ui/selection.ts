import { useMemo, useState } from 'react'

export interface Selection {
  /** The keys of the chosen items. What a filter hides is not among them, so that nothing unseen is acted upon. */
  chosen: ReadonlySet<string>
  toggle: (key: string) => void
  /** Chooses everything from the item that was toggled last to this one. */
  extendTo: (key: string) => void
  all: () => void
  clear: () => void
}

const none: ReadonlySet<string> = new Set()

/** The chosen ones of the items with these keys, given in the order in which they show. */
export function useSelection(keys: readonly string[]): Selection {
  const [{ stored, anchor }, set] = useState({ stored: none, anchor: '' })
  return useMemo(() => {
    const chosen = stored.size === 0 ? none : new Set(keys.filter(key => stored.has(key)))
    return {
      chosen,
      toggle(key) {
        const next = new Set(chosen)
        if (!next.delete(key)) next.add(key)
        set({ stored: next, anchor: key })
      },
      extendTo(key) {
        const [to, from] = [keys.indexOf(key), keys.indexOf(anchor)]
        const range = keys.slice(Math.min(to, from < 0 ? to : from), Math.max(to, from) + 1)
        set({ stored: new Set([...chosen, ...range]), anchor: from < 0 ? key : anchor })
      },
      all: () => set({ stored: new Set(keys), anchor }),
      clear: () => set({ stored: none, anchor: '' }),
    }
  }, [keys, stored, anchor])
}
