import { useState, type ReactNode } from 'react'
import type { TextKey } from '../../i18n/translate'
import { useTranslate } from '../../i18n/TranslationScope'
import type { FilterOptions } from '../../native/records'
import { Button, Spinner } from '../../ui/Button'
import { FormField, ToggleRow } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { SelectMenu } from '../../ui/SelectMenu'
import { countFilters, dateOf, datePresets, noFilters, presetOf } from './browse'
import type { Browse } from './useBrowse'

const noOptions: FilterOptions = {
  categories: [],
  licenses: [],
  gameVersions: [],
  loaders: [],
  sorts: [],
  supportsEnvironment: false,
  supportsAdvancedFacets: false,
}

const sortLabels: Record<string, TextKey> = {
  downloads: 'mods.filter.sortDownloads',
  follows: 'mods.filter.sortFollows',
  newest: 'mods.filter.sortNewest',
  updated: 'mods.filter.sortUpdated',
}

export function FilterPanel({ browse }: { browse: Browse }) {
  const t = useTranslate()
  const [tab, setTab] = useState<'filters' | 'advanced'>('filters')
  const { filtersOpen, options, loadingOptions } = browse
  const active = countFilters(browse.filters)
  return (
    <aside
      inert={!filtersOpen}
      className={`shrink-0 overflow-hidden transition-[width] duration-200 ease-out-soft ${filtersOpen ? 'w-60 border-r border-edge' : 'w-0'}`}
    >
      <div className="flex h-full w-60 flex-col">
        <div className="flex h-13 shrink-0 items-center justify-between pr-3 pl-5">
          <SegmentedControl
            size="sm"
            value={tab}
            onChange={setTab}
            options={[
              { id: 'filters', label: t('mods.filter.tabFilters') },
              { id: 'advanced', label: t('mods.filter.tabAdvanced') },
            ]}
          />
          {active > 0 && (
            <Button size="sm" variant="quiet" onClick={() => browse.setFilters(noFilters)} className="px-1.5">
              {t('mods.filter.clear')}
            </Button>
          )}
        </div>
        <div className="menu-scroll flex min-h-0 grow flex-col gap-5 overflow-y-auto pt-1 pr-3 pb-5 pl-5">
          {!options && loadingOptions ? (
            <p className="flex items-center gap-2 text-xs text-muted">
              <Spinner className="size-3.5" />
              {t('mods.filter.loading')}
            </p>
          ) : tab === 'filters' ? (
            <MainFilters browse={browse} options={options ?? noOptions} />
          ) : (
            <AdvancedFilters browse={browse} options={options ?? noOptions} />
          )}
        </div>
      </div>
    </aside>
  )
}

interface PartProps {
  browse: Browse
  options: FilterOptions
}

function MainFilters({ browse: { filters, setFilters }, options }: PartProps) {
  const t = useTranslate()
  const sorts = options.sorts.length > 0 ? options.sorts : ['relevance']
  const environments = { any: 'mods.filter.envAny', client: 'mods.filter.envClient', server: 'mods.filter.envServer' } as const
  return (
    <>
      <FormField label={t('mods.filter.sort')}>
        <SelectMenu
          value={filters.sort ?? 'relevance'}
          onChange={sort => setFilters({ sort: sort === 'relevance' ? null : sort })}
          options={sorts.map(value => ({ value, label: t(sortLabels[value] ?? 'mods.filter.sortRelevance') }))}
          label={t('mods.filter.sort')}
        />
      </FormField>
      {options.supportsEnvironment && (
        <FormField label={t('mods.filter.environment')}>
          <SegmentedControl
            size="sm"
            value={(filters.environment ?? 'any') as keyof typeof environments}
            onChange={id => setFilters({ environment: id === 'any' ? null : id })}
            options={(['any', 'client', 'server'] as const).map(id => ({ id, label: t(environments[id]) }))}
          />
        </FormField>
      )}
      <FormField label={t('mods.filter.categories')}>
        {options.categories.length === 0 && <p className="text-2xs text-muted">{t('mods.filter.noCategories')}</p>}
        <Chips
          items={options.categories}
          chosen={filters.categories}
          onChange={categories => setFilters({ categories })}
        />
      </FormField>
      {options.supportsAdvancedFacets && (
        <>
          <FormField label={t('mods.filter.license')}>
            <SelectMenu
              value={filters.license ?? ''}
              onChange={id => setFilters({ license: id || null })}
              options={[
                { value: '', label: t('mods.filter.licenseAny') },
                ...options.licenses.map(({ id, name }) => ({ value: id, label: name })),
              ]}
              label={t('mods.filter.license')}
            />
          </FormField>
          <FormField label={t('mods.filter.updatedWithin')}>
            <SelectMenu
              value={presetOf(filters.updatedAfter)}
              onChange={preset => setFilters({ updatedAfter: dateOf(preset) })}
              options={datePresets.map(({ id, label }) => ({ value: id, label: t(label) }))}
              label={t('mods.filter.updatedWithin')}
            />
          </FormField>
          <ToggleRow
            label={t('mods.filter.openSource')}
            checked={filters.openSource}
            onChange={openSource => setFilters({ openSource })}
          />
        </>
      )}
    </>
  )
}

function AdvancedFilters({ browse: { filters, setFilters, forInstance }, options }: PartProps) {
  const t = useTranslate()
  const [wanted, setWanted] = useState('')
  const versions = options.gameVersions.filter(version => version.toLowerCase().includes(wanted.trim().toLowerCase()))
  const own = (chosen: string[]): ReactNode =>
    forInstance && chosen.length === 0 && <p className="text-2xs text-muted">{t('mods.filter.matchInstance')}</p>
  return (
    <>
      <button
        type="button"
        onClick={() => setFilters({ sort: 'newest', allowAnyVersion: forInstance, allowAnyLoader: forInstance })}
        className="pressable rounded-control border border-edge bg-control px-3 py-2 text-left transition-colors hover:bg-ink-700"
      >
        <span className="block text-sm font-medium text-fg">{t('mods.filter.newestReleased')}</span>
        <span className="block text-2xs text-muted">{t('mods.filter.newestReleasedDesc')}</span>
      </button>
      <FormField label={t('mods.filter.gameVersions')}>
        {forInstance && (
          <ToggleRow
            label={t('mods.filter.anyVersion')}
            description={t('mods.filter.anyVersionDesc')}
            checked={filters.allowAnyVersion}
            onChange={on => setFilters({ allowAnyVersion: on, ...(on && { gameVersions: [] }) })}
          />
        )}
        {!filters.allowAnyVersion && (
          <>
            <input
              value={wanted}
              onChange={event => setWanted(event.target.value)}
              placeholder={t('mods.filter.searchPlaceholder')}
              aria-label={t('mods.filter.searchPlaceholder')}
              spellCheck={false}
              className="field mt-1 w-full"
            />
            {own(filters.gameVersions)}
            <div className="menu-scroll max-h-44 overflow-y-auto">
              <Chips
                items={versions.map(id => ({ id, name: id }))}
                chosen={filters.gameVersions}
                onChange={gameVersions => setFilters({ gameVersions })}
              />
            </div>
          </>
        )}
      </FormField>
      <FormField label={t('mods.filter.loaders')}>
        {forInstance && (
          <ToggleRow
            label={t('mods.filter.anyLoader')}
            description={t('mods.filter.anyLoaderDesc')}
            checked={filters.allowAnyLoader}
            onChange={on => setFilters({ allowAnyLoader: on, ...(on && { loaders: [] }) })}
          />
        )}
        {!filters.allowAnyLoader && (
          <>
            {own(filters.loaders)}
            <Chips
              items={options.loaders.map(id => ({ id, name: id }))}
              chosen={filters.loaders}
              onChange={loaders => setFilters({ loaders })}
            />
          </>
        )}
      </FormField>
    </>
  )
}

interface ChipsProps {
  items: readonly { id: string; name: string }[]
  chosen: string[]
  onChange: (chosen: string[]) => void
}

const Chips = ({ items, chosen, onChange }: ChipsProps) => (
  <div className="flex flex-wrap gap-1.5">
    {items.map(({ id, name }) => {
      const on = chosen.includes(id)
      return (
        <button
          key={id}
          type="button"
          aria-pressed={on}
          onClick={() => onChange(on ? chosen.filter(other => other !== id) : [...chosen, id])}
          className="rounded-full border border-edge bg-control px-2.5 py-0.5 text-xs text-soft transition-colors hover:text-fg aria-pressed:border-ambrel-500/60 aria-pressed:bg-ambrel-500/15 aria-pressed:text-accent"
        >
          {name}
        </button>
      )
    })}
  </div>
)
