// Packs to export and share. `state` is "ready", "live", "pending" or "unfinished"; anything else has no account yet.
import type { Commands, Events } from '../src/native/commands'
import type { Instance, InstalledMod, PackShare, PublishResult, SharePackParams } from '../src/native/records'
import { PackChoices, setupOf, usualSelection } from './packChoices'

const wait = (time: number) => new Promise(done => setTimeout(done, time))

/** The files beside the mods, with a world of as many as are asked for. */
const files = (count: number) =>
  new Map<string, number>([
    ...Array.from({ length: 30 }, (_, i) => [`config/${['lamps', 'maps', 'signal', 'crops', 'weather'][i % 5]}-${i}.toml`, 900 + i * 71] as const),
    ...['chapter-1.snbt', 'chapter-2.snbt', 'rewards.snbt'].map((name, i) => [`config/quests/${name}`, 700 * (i + 1) ** 3] as const),
    ['kubejs/recipes.js', 700],
    ['kubejs/tags.js', 5600],
    ['mods/our-own-tweaks.jar', 5600],
    ['mods/borrowed-mod-1.2.jar', 18900],
    ['options.txt', 5300],
    ['saves/Harbour/level.dat', 2400],
    ...Array.from({ length: count }, (_, i) => [`saves/Harbour/region/r.${i % 200}.${Math.floor(i / 200)}.mca`, 4_000_000] as const),
  ])

const noParams: SharePackParams = {
  author: null,
  description: null,
  min_memory_mb: null,
  max_memory_mb: null,
  jvm_args: [],
  news_url: null,
  playercount_url: null,
  news: null,
}

const share = (fields: Partial<PackShare> = {}): PackShare => ({
  repo_owner: 'juniper',
  repo_name: 'skyblock-evenings',
  repo_url: 'https://github.com/juniper/skyblock-evenings',
  branch: 'main',
  pack_url: 'https://raw.githubusercontent.com/juniper/skyblock-evenings/main/pack.toml',
  config_id: 'export-1',
  created_at: '2026-10-02T18:20:00Z',
  last_published: '2026-10-30T19:00:00Z',
  published_version: '1.0.4',
  published_index_hash: 'a',
  published_signature: 'b',
  incomplete: false,
  provider: 'github',
  params: { ...noParams, author: 'Juniper', news: { title: 'The harbour is open', body: 'New lamps, and a ferry to the second island.' } },
  published_params: noParams,
  ...fields,
})

interface Means {
  emit: <E extends keyof Events>(event: E, payload: Events[E]) => void
  cancelled: Set<string>
  mods: (instanceId: string) => InstalledMod[]
  find: (instanceId: string) => Instance
  state: string | null
  files: number
  setups: boolean
}

const unpublished: PublishResult = { needs_confirm: false, embedded: [], personal: [], new_key: false, newer: false, share: null, left_out: [], cancelled: false, unconfirmed: false }

export function sharingCommands({ emit, cancelled, mods, find, state, files: count, setups }: Means) {
  const accounts = new Set(state ? ['github', 'gitlab'] : [])
  const own = 'skyblock-evenings'
  if (state && state !== 'ready') find(own).share = share({ incomplete: state === 'unfinished' })
  find(own).modpack_locked = false
  let pending = state === 'pending'
  const content = mods(own).filter(mod => mod.source !== 'local')
  const choices = new PackChoices(content.map(mod => ({ ...mod, part: 'included' })), files(count))
  const mostMods = { ...usualSelection(), mods: content.slice(0, 20).map(mod => mod.path), known_mods: content.map(mod => mod.path) }
  const setup = (id: string, name: string, format = 'packwiz') => setupOf({ id, name, format, pack_name: 'Skyblock evenings', author: 'Juniper', selection: mostMods })
  if (find(own).share) choices.save(setup('export-1', 'Skyblock evenings (shared)'))
  if (setups) choices.setups.push(setup('export-2', 'For the village server', 'modrinth'), setup('export-3', 'Everything'))
  const write = () => wait(1500).then(() => '/home/player/Downloads/Skyblock-evenings.zip')
  return {
    export_tree: ({ configId }) => choices.tree(choices.find(configId) ?? setupOf()),
    change_setup: ({ setup, changes }) => choices.tree(choices.changed(setup, changes)),
    change_shared_setup: ({ instanceId, changes }) => choices.changeShared(find(instanceId).share?.config_id ?? 'share', changes),
    export_modpack_selected: write,
    run_export_config: write,
    list_export_configs: ({ instanceId }) => (instanceId === own ? choices.setups : []),
    save_export_config: ({ config }) => choices.save(config),
    delete_export_config: ({ configId }) => void (choices.setups = choices.setups.filter(({ id }) => id !== configId)),
    unsup_public_key: ({ format }) => `${format} RWTk3vVJbW9bYXNlNjQgb2YgYSBwdWJsaWMga2V5IHRleHQgaGVyZQ`,
    regenerate_unsup_key: ({ format }) => `${format} RWQnew`,

    forge_token_present: ({ provider }) => accounts.has(provider),
    forge_remembered: ({ provider }) => accounts.has(provider),
    forge_connect: async ({ provider, token }) => {
      await wait(700)
      if (token === 'wrong') throw 'remote request failed: GitHub 401: Bad credentials'
      accounts.add(provider)
      return 'juniper'
    },
    forge_disconnect: ({ provider }) => void accounts.delete(provider),
    publish_pack: async ({ instanceId, confirmEmbedded }) => {
      if (!confirmEmbedded) return { ...unpublished, needs_confirm: true, embedded: ['mods/our-own-tweaks.jar', 'mods/borrowed-mod-1.2.jar'], personal: ['saves/Skyblock'] }
      for (const stage of ['start', 'writing', 'commit', 'ref']) {
        emit('publish://progress', { stage, file: '', done_bytes: 48_000_000, total_bytes: 48_000_000 })
        await wait(900)
        if (cancelled.delete(instanceId)) return unpublished
      }
      const published = { config_id: find(instanceId).share?.config_id ?? 'share', last_published: new Date().toISOString() }
      find(instanceId).share = { ...(find(instanceId).share ?? share({ published_version: '1.0.0' })), incomplete: false, ...published }
      pending = false
      return { ...unpublished, share: find(instanceId).share }
    },
    share_link: () => 'vornick://install?pack_url=https%3A%2F%2Fraw.githubusercontent.com%2Fjuniper%2Fskyblock-evenings%2Fmain%2Fpack.toml',
    share_pending_changes: () => pending,
    share_params: ({ instanceId }) => find(instanceId).share!.params,
    set_share_params: ({ instanceId, params }) => {
      find(instanceId).share!.params = params
      pending = true
    },
    share_repo_info: async () => {
      await wait(600)
      const page = { html_url: 'https://github.com/juniper/skyblock-evenings', default_branch: 'main' }
      return { ...page, size_kb: 2048, pushed_at: '2026-10-30T19:00:00Z', private: false, stargazers: 3, forks: 1, file_count: 74 }
    },
    share_diff: async () => {
      await wait(900)
      if (!pending) return []
      return [
        { path: '__pack_settings__', status: 'modified' },
        { path: 'config/lamps-0.toml', status: 'modified' },
        { path: 'mods/harvest-fields.pw.toml', status: 'added' },
        { path: 'mods/signal.pw.toml', status: 'removed' },
      ]
    },
    relink_share: async ({ instanceId }) => {
      await wait(900)
      return (find(instanceId).share = share())
    },
    disconnect_share: ({ instanceId }) => void (find(instanceId).share = null),
    write_share_file: () => '/home/player/Downloads/Skyblock-evenings.packwiz',
  } satisfies { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown }
}
