import type { TextKey } from '../../i18n/translate'
import type { ContentVersion, SearchFilters, SearchHit } from '../../native/records'

export const pageSize = 20

export const noFilters: SearchFilters = {
  categories: [],
  sort: null,
  gameVersions: [],
  loaders: [],
  environment: null,
  openSource: false,
  license: null,
  updatedAfter: null,
  createdAfter: null,
  allowAnyVersion: false,
  allowAnyLoader: false,
}

/** How many filters are set, as the filter button shows it. */
export function countFilters(filters: SearchFilters) {
  const { categories, gameVersions, loaders, sort, environment, license, updatedAfter } = filters
  const set = [sort, environment, license, updatedAfter].filter(value => value !== null)
  const on = [filters.openSource, filters.allowAnyVersion, filters.allowAnyLoader].filter(Boolean)
  return categories.length + gameVersions.length + loaders.length + set.length + on.length
}

/** CurseForge also lists sides and Java versions among those of the game. */
export const gameVersionsOf = ({ game_versions }: ContentVersion) =>
  game_versions.filter(text => /\d/.test(text) && !text.startsWith('Java '))

/** Names a project among those of all sources. */
export const hitKey = (hit: Pick<SearchHit, 'source' | 'project_id'>) => `${hit.source}:${hit.project_id}`

type Installed = Pick<SearchHit, 'project_id' | 'project_type' | 'source' | 'title' | 'description' | 'icon_url'>

/** An installed project as a search would find it. */
export const installedHit = (project: Installed): SearchHit => ({
  ...project,
  slug: project.project_id,
  downloads: 0,
  author: '',
  versions: [],
  categories: [],
  date_modified: null,
  follows: 0,
  banner_url: null,
})

export function shortNumber(value: number) {
  if (value >= 1_000_000) return `${(value / 1_000_000).toFixed(1)}M`
  return value >= 1000 ? `${(value / 1000).toFixed(1)}K` : String(value)
}

/** How long ago a date was, roughly; null for one that cannot be read. */
export function ageOf(date: string | null, now = Date.now()): { key: TextKey; count: number } | null {
  const days = Math.max(Math.floor((now - Date.parse(date ?? '')) / 86_400_000), 0)
  if (Number.isNaN(days)) return null
  if (days < 1) return { key: 'browse.today', count: 0 }
  if (days < 30) return { key: 'browse.daysAgo', count: days }
  if (days < 365) return { key: 'browse.monthsAgo', count: Math.floor(days / 30) }
  return { key: 'browse.yearsAgo', count: Math.floor(days / 365) }
}

const day = 86_400

/** The choices of "Updated within", in seconds back from now. */
export const datePresets = [
  { id: 'any', label: 'mods.filter.anyTime', seconds: null },
  { id: 'week', label: 'mods.filter.dateWeek', seconds: 7 * day },
  { id: 'month', label: 'mods.filter.dateMonth', seconds: 30 * day },
  { id: 'quarter', label: 'mods.filter.dateQuarter', seconds: 90 * day },
  { id: 'year', label: 'mods.filter.dateYear', seconds: 365 * day },
] as const satisfies { id: string; label: TextKey; seconds: number | null }[]

export type DatePreset = (typeof datePresets)[number]['id']

const seconds = () => Math.floor(Date.now() / 1000)

export function dateOf(preset: DatePreset, now = seconds()) {
  const back = datePresets.find(one => one.id === preset)!.seconds
  return back === null ? null : now - back
}

/** The preset that a date was made of, which may have been a while ago. */
export function presetOf(date: number | null, now = seconds()): DatePreset {
  if (date === null) return 'any'
  const fits = ({ seconds: back }: { seconds: number | null }) => back !== null && Math.abs(now - back - date) <= 2 * day
  return datePresets.find(fits)?.id ?? 'any'
}
