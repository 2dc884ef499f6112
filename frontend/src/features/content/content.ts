import type { TextKey } from '../../i18n/translate'
import type { Source } from '../../native/links'
import type { InstalledMod } from '../../native/records'
import { installedHit } from '../../parts/browse/browse'
import { displayName } from '../../state/installedMods'

export type ProjectType = 'mod' | 'resourcepack' | 'shader'

/** The kinds of content, by the folder that they lie in. */
export const categories = [
  { id: 'mods', label: 'mods.catMods', type: 'mod' },
  { id: 'resourcepacks', label: 'mods.catResourcePacks', type: 'resourcepack' },
  { id: 'shaderpacks', label: 'mods.catShaders', type: 'shader' },
] as const satisfies { id: string; label: TextKey; type: ProjectType }[]

export const typeOf = (category: string): ProjectType => categories.find(({ id }) => id === category)?.type ?? 'mod'

export interface Filters {
  category: 'all' | (typeof categories)[number]['id']
  text: string
  source: 'all' | Source | 'local'
  status: 'all' | 'enabled' | 'disabled'
  origin: 'all' | 'modpack' | 'user'
}
export const noFilters: Filters = { category: 'all', text: '', source: 'all', status: 'all', origin: 'all' }

export function filterMods(mods: readonly InstalledMod[], { category, text, source, status, origin }: Filters) {
  const wanted = text.trim().toLowerCase()
  return mods.filter(
    mod =>
      (category === 'all' || mod.category === category) &&
      (source === 'all' || mod.source === source) &&
      (status === 'all' || mod.enabled === (status === 'enabled')) &&
      (origin === 'all' || mod.managed === (origin === 'modpack')) &&
      (displayName(mod).toLowerCase().includes(wanted) || mod.filename.toLowerCase().includes(wanted)),
  )
}

const baseName = (filename: string) =>
  filename
    .replace(/\.(jar|zip)(\.disabled)?$/i, '')
    .replace(/[-_ ]?v?\d[\d.+]*$/i, '')
    .replace(/[-_ ]?(mc)?1\.\d+(\.\d+)?$/i, '')
    .trim()
    .toLowerCase()

/** The names of content that seems to be there twice, group by group. */
export function findDuplicates(mods: readonly InstalledMod[]) {
  const groups = new Map<string, Set<string>>()
  for (const mod of mods) {
    const base = baseName(mod.filename)
    if (!mod.enabled || base === '') continue
    const key = `${mod.category}:${base}`
    groups.set(key, (groups.get(key) ?? new Set()).add(displayName(mod)))
  }
  return [...groups.values()].filter(names => names.size > 1).map(names => [...names])
}

/** What the player added from a provider; the pack's content follows the pack. */
export const isUpdatable = (mod: InstalledMod) => !mod.managed && mod.project_id !== null

export const asSearchHit = (mod: InstalledMod) =>
  installedHit({
    project_id: mod.project_id!,
    project_type: typeOf(mod.category),
    source: mod.source,
    title: displayName(mod),
    description: mod.description ?? '',
    icon_url: mod.icon_url,
  })
