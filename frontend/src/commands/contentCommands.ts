import type { InstalledMod } from '../native/records'
import { call } from '../native/transport'
import { noFilters } from '../parts/browse/browse'
import { installContent } from '../parts/installContent'
import { moveToTrash } from '../parts/moveToTrash'
import { askPackVersions } from '../parts/pack-source/usePackVersion'
import { loaderLabel } from '../parts/version-picker/loaders'
import { displayName, loadMods, reasonsOf, reloadMods } from '../state/installedMods'
import { followsSource, setPackLocked, workOnPack } from '../state/packs'
import { showView } from '../state/ui'
import { showWork, Told } from '../state/work'
import type { Argument, Command } from './grammar'
import { findByName, options, requireIdle, selectedInstance, suggest, type Kind } from './lookups'

const modKind: Kind<InstalledMod> = { what: 'content', name: displayName, id: ({ filename }) => filename }

const modArgument: Argument = {
  name: 'name',
  required: true,
  description: 'installed mod name',
  suggest: async () =>
    suggest(modKind, await loadMods(selectedInstance().id), ({ source, enabled }) => source + (enabled ? '' : ' · off')),
}
const sources = ['modrinth', 'curseforge']
const sourceFlag: Argument = { name: 'source', flag: true, description: 'modrinth | curseforge', suggest: options(sources) }

async function search(instanceId: string, query: string, wanted: string) {
  const source = wanted || sources[0]!
  if (!sources.includes(source)) throw `Unknown source "${source}". Options: ${sources.join(', ')}`
  const hits = await call('search_content', { instanceId, query, projectType: 'mod', source, filters: noFilters, offset: 0 })
  return { source, hits }
}

async function findMod(text: string) {
  const { id } = selectedInstance()
  return { instanceId: id, mod: findByName(modKind, await loadMods(id), text) }
}

/** What is refused to the views is refused here: the native side knows what the pack keeps as it is. */
async function change<T>(instanceId: string, make: () => Promise<T>) {
  try {
    return await make()
  } finally {
    void reloadMods(instanceId)
  }
}

const switching = (verb: 'Enable' | 'Disable'): Command => ({
  path: ['content', verb.toLowerCase()],
  group: 'Content',
  summary: `${verb} a mod`,
  keywords: 'toggle on off',
  args: [modArgument],
  async run(get) {
    const { instanceId, mod } = await findMod(get('name'))
    await change(instanceId, () => call('set_content_enabled', { instanceId, path: mod.path, enabled: verb === 'Enable' }))
    return `${verb}d ${displayName(mod)}.`
  },
})

export const contentCommands: Command[] = [
  {
    path: ['content', 'list'],
    group: 'Content',
    summary: 'Show installed content',
    keywords: 'mods ls installed browse',
    async run() {
      const { id, name } = selectedInstance()
      const mods = await loadMods(id)
      showView('mods')
      return `${mods.length} item(s) in ${name}`
    },
  },
  {
    path: ['content', 'search'],
    group: 'Content',
    summary: 'Search for mods',
    keywords: 'find browse modrinth curseforge',
    args: [{ name: 'query', required: true, description: 'search terms' }, sourceFlag],
    async run(get) {
      const { hits } = await search(selectedInstance().id, get('query'), get('source'))
      const titles = hits.slice(0, 8).map(({ title }) => title)
      return titles.join(', ') || 'No results.'
    },
  },
  {
    path: ['content', 'install'],
    group: 'Content',
    summary: 'Search & install the top match',
    keywords: 'add mod modrinth curseforge',
    args: [{ name: 'query', required: true, description: 'mod to install' }, sourceFlag],
    async run(get) {
      const instanceId = selectedInstance().id
      const { source, hits } = await search(instanceId, get('query'), get('source'))
      const [hit] = hits
      if (!hit) throw 'No matching mod.'
      const projectId = hit.project_id
      const install = () => installContent({ instanceId, name: hit.title, projectId, projectType: 'mod', source })
      const installed = await change(instanceId, install)
      if (!installed) throw new Told()
      const { length: added } = installed.dependencies
      return `Installed ${hit.title}${added > 0 ? ` (+${added} deps)` : ''}.`
    },
  },
  {
    path: ['content', 'remove'],
    group: 'Content',
    summary: 'Remove installed content',
    keywords: 'delete uninstall',
    args: [modArgument],
    async run(get) {
      const { instanceId, mod } = await findMod(get('name'))
      if (mod.managed) throw `${displayName(mod)} is managed by the modpack.`
      await change(instanceId, () => moveToTrash([mod], ({ path }, forGood) => call('remove_content', { instanceId, path, forGood })))
      return `Removed ${displayName(mod)}.`
    },
  },
  switching('Enable'),
  switching('Disable'),
  {
    path: ['content', 'update-all'],
    group: 'Content',
    summary: 'Update all added content',
    keywords: 'upgrade latest bump',
    async run() {
      const { id: instanceId, loader, minecraft_version } = selectedInstance()
      const { updated, failed, unavailable } = await change(instanceId, () => call('update_all_content', { instanceId }))
      const told = [
        updated.length > 0 && `Updated ${updated.join(', ')}.`,
        unavailable.length > 0 && `No version for ${loaderLabel(loader)} ${minecraft_version}: ${unavailable.join(', ')}.`,
        failed.length > 0 && `${failed.length} item(s) could not be updated.\n${reasonsOf(failed)}`,
      ]
      const text = told.filter(Boolean).join('\n')
      if (failed.length > 0) throw text
      return text || 'Everything up to date.'
    },
  },
]

function selectedPack() {
  const instance = selectedInstance()
  if (instance.pack.kind === 'none') throw `${instance.name} is not a modpack instance.`
  return instance
}

/** Changes to the pack wait for its game and for each other. */
function idlePack() {
  const instance = selectedPack()
  requireIdle(instance)
  return instance
}

const formats = ['packwiz', 'modrinth', 'curseforge']

const exporting: Command = {
  path: ['modpack', 'export'],
  group: 'Modpack',
  summary: 'Export the modpack to Downloads',
  keywords: 'share mrpack curseforge zip',
  args: [{ name: 'format', required: true, description: formats.join(' | '), suggest: options(formats) }],
  async run(get, { say }) {
    const { id: instanceId, name } = selectedInstance() // any instance can become a modpack
    const format = get('format').toLowerCase()
    if (!formats.includes(format)) throw `Unknown format "${format}". Options: ${formats.join(', ')}`
    const work = () => call('export_modpack', { instanceId, format })
    return `Exported to ${await showWork(`export:${instanceId}`, say('commandPalette.exporting', { name }), work)}`
  },
}

const locking = (verb: 'Lock' | 'Unlock'): Command => ({
  path: ['modpack', verb.toLowerCase()],
  group: 'Modpack',
  summary: `${verb} the modpack`,
  keywords: 'managed auto-update protect',
  async run() {
    const { id, name, share } = idlePack()
    if (share) throw `${name} is shared from here, so its pack is not locked.`
    await setPackLocked(id, verb === 'Lock')
    return `Modpack ${verb.toLowerCase()}ed.`
  },
})

export const modpackCommands: Command[] = [
  {
    path: ['modpack', 'status'],
    group: 'Modpack',
    summary: 'Show modpack status',
    keywords: 'version update check',
    async run() {
      const instance = selectedPack()
      const status = await call('modpack_status', { instanceId: instance.id })
      const { installed, latest, hasUpdate } = await askPackVersions(instance, status)
      return `${status.name || instance.name}: ${installed ?? 'not installed'} → ${latest}${hasUpdate ? ' (update available)' : ''}`
    },
  },
  {
    path: ['modpack', 'sync'],
    group: 'Modpack',
    summary: 'Sync / update the modpack',
    keywords: 'update download apply',
    async run() {
      const { id, name } = idlePack()
      await workOnPack(id, 'sync_modpack')
      return `Syncing ${name}…`
    },
  },
  {
    path: ['modpack', 'repair'],
    group: 'Modpack',
    summary: 'Repair the modpack files',
    keywords: 'fix verify rehash',
    async run(_, { updatePack }) {
      const instance = idlePack()
      if (!followsSource(instance)) return updatePack(instance, null)
      await workOnPack(instance.id, 'repair_modpack')
      return `Repairing ${instance.name}…`
    },
  },
  {
    path: ['modpack', 'reinstall'],
    group: 'Modpack',
    summary: 'Reinstall the modpack from scratch',
    keywords: 'clean fresh',
    async run(_, { say, confirm }) {
      const { id, name, pack } = idlePack()
      if (pack.kind !== 'packwiz') throw `${name} came as a version of its own. Use "modpack repair" instead.`
      const title = say('instanceSettings.modpack.reinstallScratch')
      await confirm({ title, text: say('commandPalette.reinstallBody', { name }), confirm: say('quickSettings.reinstall'), danger: true })
      await workOnPack(id, 'reinstall_modpack')
      return `Reinstalling ${name}…`
    },
  },
  locking('Lock'),
  locking('Unlock'),
  exporting,
]
