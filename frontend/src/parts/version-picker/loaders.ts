import type { ContentVersion, LoaderKind, LoaderVersion, PageLoader } from '../../native/records'

/** The mod loaders in the order in which they are offered. Commands know them by `id`, records by `kind`. */
export const loaders: { id: PageLoader; kind: LoaderKind; label: string }[] = [
  { id: 'vanilla', kind: 'vanilla', label: 'Vanilla' },
  { id: 'fabric', kind: 'fabric', label: 'Fabric' },
  { id: 'quilt', kind: 'quilt', label: 'Quilt' },
  { id: 'forge', kind: 'forge', label: 'Forge' },
  { id: 'neoforge', kind: 'neo_forge', label: 'NeoForge' },
]

export const loaderLabel = (kind: LoaderKind) => loaders.find(loader => loader.kind === kind)?.label ?? kind

/** By the name that other programs and services use: that in small letters. */
export const loaderNamed = (name: string) => loaders.find(({ label }) => label.toLowerCase() === name.toLowerCase())?.label ?? name

/** What a version of a project runs with. Resource packs and datapacks need no loader, for which services have names too. */
export const loadersOf = ({ loaders }: Pick<ContentVersion, 'loaders'>) =>
  loaders.filter(name => name !== 'minecraft' && name !== 'datapack').map(loaderNamed)

/** A loader version as pickers handle it: "stable", "unstable" or an exact version. */
export const versionText = (version: LoaderVersion) => (version.channel === 'exact' ? version.value : version.channel)
export const versionFrom = (text: string): LoaderVersion =>
  text === 'stable' || text === 'unstable' ? { channel: text } : { channel: 'exact', value: text }
