import { SearchX, Upload } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { SearchHit } from '../../native/records'
import { followArrows } from '../../ui/arrows'
import { IconButton } from '../../ui/Button'
import { Skeleton } from '../../ui/layout'
import { SearchField } from '../../ui/SearchField'
import { EmptyState, ListEnd, LoadFailed } from '../../ui/states'
import { countFilters, hitKey, pageSize } from './browse'
import { FilterButton } from '../../ui/FilterButton'
import { FilterPanel } from './FilterPanel'
import type { Browse } from './useBrowse'

interface BrowseListProps {
  browse: Browse
  placeholder: string
  /** Shows one hit: a ProjectCard, or a ProjectTile with `tiles`. */
  renderHit: (hit: SearchHit) => ReactNode
  /** A grid of large pictures in place of rows. */
  tiles?: boolean
  /** What stands there when nothing was found, and when nothing was searched for either. */
  noResults: string
  nothingYet: string
  /** Before the search field. */
  lead?: ReactNode
  onUpload?: (() => void) | undefined
  footer?: ReactNode
  /** The opened project. It lies over the list, which keeps its place for the way back. */
  detail?: ReactNode
}

/** Projects to choose from: search, filters, and results that go on as one scrolls. Fills its place. */
export function BrowseList(props: BrowseListProps) {
  const { browse, detail, footer } = props
  const open = Boolean(detail)
  return (
    <div className="relative h-full min-h-0">
      <div inert={open} onKeyDown={moveAround} className={`flex h-full flex-col ${open ? 'invisible' : ''}`}>
        <Header {...props} />
        <div className="flex min-h-0 grow">
          <FilterPanel browse={browse} />
          <Results {...props} />
        </div>
        {footer && <footer className="shrink-0 border-t border-edge px-5 py-2 text-2xs text-muted">{footer}</footer>}
      </div>
      {open && <div className="swap-in absolute inset-0">{detail}</div>}
    </div>
  )
}

/** The arrow keys lead from the search field to the hits, and from one to the next. */
function moveAround(event: KeyboardEvent<HTMLElement>) {
  const searching = event.key === 'ArrowDown' && (event.target as HTMLElement).matches('header input')
  if (searching) event.currentTarget.querySelector<HTMLElement>('[data-stop]')?.focus()
  if (searching || followArrows(event)) event.preventDefault()
}

function Header({ browse, placeholder, lead, onUpload }: BrowseListProps) {
  const t = useTranslate()
  const active = countFilters(browse.filters)
  return (
    <header className="flex shrink-0 items-center gap-2 border-b border-edge px-5 py-3">
      {lead}
      <SearchField
        value={browse.query}
        onChange={browse.setQuery}
        placeholder={placeholder}
        busy={browse.loading || browse.loadingMore}
        autoFocus
        className="grow"
      />
      <FilterButton
        active={active}
        pressed={browse.filtersOpen || active > 0}
        onClick={() => browse.setFiltersOpen(!browse.filtersOpen)}
      />
      {onUpload && (
        <IconButton
          icon={<Upload />}
          title={t('addInstance.uploadInstead')}
          onClick={onUpload}
          className="border border-edge bg-control"
        />
      )}
    </header>
  )
}

const layouts = {
  tiles: 'grid grid-cols-[repeat(auto-fill,minmax(206px,1fr))] gap-4',
  rows: 'flex flex-col gap-2',
}

function Results({ browse, renderHit, tiles, noResults, nothingYet }: BrowseListProps) {
  const t = useTranslate()
  const area = useRef<HTMLDivElement>(null)
  const { value: hits, loading, error } = browse
  const first = hits?.[0] && hitKey(hits[0])
  useEffect(() => {
    area.current!.scrollTop = 0
  }, [first])

  const layout = tiles ? layouts.tiles : layouts.rows
  if (error !== undefined)
    return (
      <div ref={area} className="grow">
        <LoadFailed error={error} onRetry={browse.reload} />
      </div>
    )
  return (
    <div ref={area} data-scrolls className="min-w-0 grow overflow-y-auto p-5 [scrollbar-gutter:stable]">
      {hits === undefined ? (
        <div aria-busy className={layout}>
          {Array.from({ length: 9 }, (_, index) => (
            <Skeleton key={index} className={tiles ? 'h-66 w-full rounded-card' : 'h-22 w-full rounded-card'} />
          ))}
        </div>
      ) : hits.length === 0 ? (
        <EmptyState icon={<SearchX />} title={browse.query === '' ? nothingYet : noResults} />
      ) : (
        <>
          <div aria-busy={loading} className={`${layout} transition-opacity duration-200 ${loading ? 'opacity-55' : 'replaces'}`}>
            {hits.map(hit => (
              <div key={hitKey(hit)} className="contents">
                {renderHit(hit)}
              </div>
            ))}
          </div>
          {browse.more && <Continue key={`${first}:${hits.length}`} onReached={browse.loadMore} />}
          <ListEnd pages={browse} end={hits.length >= pageSize && t('addContent.endOfResults')} />
        </>
      )}
    </div>
  )
}

/** The end of what was loaded so far; coming near to it loads more. */
function Continue({ onReached }: { onReached: () => Promise<void> }) {
  const element = useRef<HTMLSpanElement>(null)
  const reached = useEffectEvent(() => void onReached())
  useEffect(() => {
    const observer = new IntersectionObserver(entries => entries.some(entry => entry.isIntersecting) && reached(), {
      root: element.current!.closest('[data-scrolls]'),
      rootMargin: '600px',
    })
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [])
  return <span ref={element} />
}
