import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { FilterOptions, SearchFilters, SearchHit } from '../../native/records'
import { errorText } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { noFilters, pageSize, withoutKnown } from './browse'

export interface BrowseSource {
  /** Names what is searched, for the filter options: `modpack:modrinth`. Another key starts over, with no filters. */
  key: string
  search: (query: string, filters: SearchFilters, offset: number) => Promise<SearchHit[]>
  loadOptions: () => Promise<FilterOptions>
}

/** The state of one search: what was asked, and what came of it so far. Give it to `BrowseList`. */
export type Browse = ReturnType<typeof useBrowse>

/** Options that were loaded once, for as long as the page lives. */
const knownOptions = new Map<string, FilterOptions>()

export function useBrowse({ key, search, loadOptions }: BrowseSource) {
  const [query, setQuery] = useState('')
  const [chosen, setChosen] = useState({ key, filters: noFilters })
  const [filtersOpen, setFiltersOpen] = useState(true)
  const filters = chosen.key === key ? chosen.filters : noFilters
  const options = useNative(`filter-options:${key}`, async () => {
    const loaded = knownOptions.get(key) ?? (await loadOptions())
    knownOptions.set(key, loaded)
    return loaded
  })
  const pages = usePages(key, JSON.stringify([query, filters]), offset => search(query, filters, offset))
  return {
    query,
    setQuery,
    filters,
    setFilters: (fields: Partial<SearchFilters>) => setChosen({ key, filters: { ...filters, ...fields } }),
    filtersOpen,
    setFiltersOpen,
    options: options.value,
    loadingOptions: options.loading,
    ...pages,
  }
}

interface Answer {
  place: string
  question: string
  hits: SearchHit[]
  more: boolean
  error?: string
}

/** Typing has to pause this long, in milliseconds, before it is searched for. */
const pause = 250

/** Hits of an earlier question stay until the newer answer is there, so that the list does not flicker while typing. */
function usePages(place: string, question: string, load: (offset: number) => Promise<SearchHit[]>) {
  const [answer, setAnswer] = useState<Answer | null>(null)
  const [extending, setExtending] = useState<Answer | null>(null)
  const [attempt, setAttempt] = useState(0)
  const loadFirst = useEffectEvent(() => load(0))
  const lastPlace = useRef<string>(undefined)

  useEffect(() => {
    let wanted = true
    const ask = async () => {
      const result = await loadFirst().then(
        hits => ({ hits, more: hits.length >= pageSize }),
        error => ({ hits: [], more: false, error: errorText(error) }),
      )
      if (wanted) setAnswer({ place, question, ...result })
    }
    const timer = setTimeout(() => void ask(), lastPlace.current === place ? pause : 0)
    lastPlace.current = place
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [place, question, attempt])

  const current = answer?.place === place ? answer : null
  const loading = current?.question !== question
  const loadMore = async () => {
    if (!current?.more || loading || extending === current) return
    setExtending(current)
    try {
      const page = await load(current.hits.length)
      const fresh = withoutKnown(page, current.hits)
      const extended = { ...current, hits: [...current.hits, ...fresh], more: page.length >= pageSize && fresh.length > 0 }
      setAnswer(now => (now === current ? extended : now))
    } catch {
      // Scrolling on tries again.
    } finally {
      setExtending(now => (now === current ? null : now))
    }
  }
  return {
    /** undefined: nothing has been found out yet. */
    hits: current?.hits,
    error: loading ? undefined : current?.error,
    loading,
    more: current?.more ?? false,
    loadingMore: extending !== null && extending === current,
    loadMore,
    retry: () => {
      setAnswer(null)
      setAttempt(attempt + 1)
    },
  }
}
