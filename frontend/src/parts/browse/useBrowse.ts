import { useState } from 'react'
import type { FilterOptions, SearchFilters, SearchHit } from '../../native/records'
import { useNative } from '../../state/useNative'
import { usePages } from '../../state/usePages'
import { hitKey, noFilters, pageSize } from './browse'

export interface BrowseSource {
  /** Names what is searched, for the filter options: `modpack:modrinth`. Another key starts over, with no filters. */
  key: string
  search: (query: string, filters: SearchFilters, offset: number) => Promise<SearchHit[]>
  loadOptions: () => Promise<FilterOptions>
  /** Without filters, the game version and the mod loader of an instance apply. */
  forInstance?: boolean
}

/** The state of one search: what was asked, and what came of it so far. Give it to `BrowseList`. */
export type Browse = ReturnType<typeof useBrowse>

/** Without network the native side knows none. */
const areThere = (options: FilterOptions | undefined) => options !== undefined && options.gameVersions.length > 0

/** Options that were loaded once, for as long as the page lives. */
const knownOptions = new Map<string, FilterOptions>()

export function useBrowse({ key, search, loadOptions, forInstance = true }: BrowseSource) {
  const [query, setQuery] = useState('')
  const [chosen, setChosen] = useState({ key, filters: noFilters })
  const [filtersOpen, setFiltersOpen] = useState(true)
  const filters = chosen.key === key ? chosen.filters : noFilters
  const options = useNative(`filter-options:${key}`, async () => {
    const loaded = knownOptions.get(key) ?? (await loadOptions())
    if (areThere(loaded)) knownOptions.set(key, loaded)
    return loaded
  })
  const pages = usePages({
    place: key,
    question: JSON.stringify([query, filters]),
    ask: async offset => {
      const hits = await search(query, filters, offset)
      if (!options.loading && !areThere(options.value)) void options.reload()
      return hits
    },
    itemKey: hitKey,
    pageSize,
  })
  return {
    forInstance,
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
