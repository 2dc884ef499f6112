// Stands in for the launcher's window while the page is developed in a browser (`npm run dev`). It answers what the
// present views ask. The address can vary it: ?theme=ambrel-light, ?empty, ?empty-places, ?many=300, ?screenshots=5000, ?mods=500, ?skins=60,
// ?log=200000, ?running=2, ?installing, ?update, ?newcomer, ?slow, ?no-microsoft, ?share, ?pack-file, ?setups, ?files=50000,
// ?sharing=ready (or live, pending, unfinished).
import type { Commands, Events } from '../src/native/commands'
import type { AccountStore, Instance, JavaInstall, LaunchStage } from '../src/native/records'
import * as places from './places'
import { accounts as someAccounts, instance, manyInstances, instances as someInstances, log as someLog, settings as someSettings } from './fixtures'
import { contentCommands } from './content'
import { intros } from '../src/app/intros'
import { launcherCommands } from './launcher'
import { packCommands } from './packs'
import { sharingCommands } from './sharing'
import { skinCommands } from './skins'

const runtimes: JavaInstall[] = [21, 17].map(major => ({
  path: `/runtimes/temurin-${major}/bin/java`,
  major,
  version: `${major}.0.5`,
  kind: 'bundled',
  label: `Bundled Java ${major}`,
}))

const wish = new URLSearchParams(location.search)
if (!wish.has('newcomer'))
  for (const shown of ['onboarded', ...Object.keys(intros).map(view => `tab-intro-${view}`)]) localStorage.setItem(`xqv-${shown}`, '1')

const wait = (time: number) => new Promise(done => setTimeout(done, time))

let settings = { ...someSettings, theme: wish.get('theme') ?? someSettings.theme, accent_color: wish.get('accent') }
let instances: Instance[] = wish.has('empty') ? [] : someInstances
instances = [...instances, ...manyInstances(Number(wish.get('many')))]
const log = someLog(Number(wish.get('log') ?? 400))
let accounts: AccountStore = {
  accounts: wish.has('empty') || wish.has('no-account') ? [] : someAccounts,
  selected: wish.has('skins') ? 'a2' : 'a1',
}
let worlds = wish.has('empty-places') ? [] : places.worlds
let servers = wish.has('empty-places') ? [] : places.servers
let screenshots = wish.has('empty-places') ? [] : places.screenshots(Number(wish.get('screenshots') ?? 60))
const running = new Set(instances.slice(0, Number(wish.get('running'))).map(one => one.id))
const cancelled = new Set<string>()

const handlers = new Map<string, Set<(payload: never) => void>>()
function emit<E extends keyof Events>(event: E, payload: Events[E]) {
  handlers.get(event)?.forEach(handler => handler(payload as never))
}

async function play(id: string) {
  const stages: LaunchStage[] = ['resolving', 'loading_version', 'downloading', 'installing_loader', 'launching']
  for (const stage of stages)
    for (let step = 1; step <= 8 && !cancelled.has(id); step++) {
      const total = stage === 'downloading' ? 3200 : null
      const message = total ? `Downloading ${step * 400}/${total} files` : ''
      emit('launch://progress', { instance_id: id, stage, message, current: step * 400, total })
      await wait(150)
    }
  if (cancelled.delete(id))
    return emit('launch://exited', { instance_id: id, code: null, error: null, needs_relogin: false, cancelled: true })
  if (wish.has('fail')) {
    const error = 'download of https://example.org/client.jar failed: the connection was refused'
    return emit('launch://exited', { instance_id: id, code: null, error, needs_relogin: false, cancelled: false })
  }
  running.add(id)
  emit('launch://started', id)
}

const find = (id: string) => {
  const found = instances.find(one => one.id === id)
  if (!found) throw `instance '${id}' was not found`
  return found
}

const content = contentCommands(Number(wish.get('mods') ?? (wish.has('empty-places') ? 0 : 60)))
const sharing =
  instances.length > 0 &&
  sharingCommands({
    emit,
    cancelled,
    find,
    mods: instanceId => content.list_mods({ instanceId }),
    state: wish.get('sharing'),
    files: Number(wish.get('files') ?? 40),
    setups: wish.has('setups'),
  })

const commands: { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown } = {
  get_settings: () => settings,
  default_settings: () => someSettings,
  save_settings: ({ changes }) => void (settings = { ...settings, ...changes }),
  get_instances: () => instances,
  get_instance: ({ id }) => find(id),
  update_instance: ({ id, changes }) =>
    void (instances = instances.map(one => (one.id === id ? { ...one, ...changes } : one))),
  delete_instance: ({ instanceId }) => void (instances = instances.filter(one => one.id !== instanceId)),
  set_active_instance: ({ instanceId }) => void (settings.selected_instance = instanceId),
  create_custom_instance: ({ name, minecraftVersion, loader }) => {
    const kind = loader === 'neoforge' ? 'neo_forge' : (loader as Instance['loader'])
    const fresh = instance({ id: `new-${Date.now()}`, name, minecraft_version: minecraftVersion, loader: kind })
    instances = [...instances, fresh]
    return fresh
  },

  get_accounts: () => accounts,
  select_account: ({ id }) => (accounts = { ...accounts, selected: id }),
  remove_account: ({ id }) => (accounts = { ...accounts, accounts: accounts.accounts.filter(one => one.id !== id) }),
  add_offline_account: ({ username }) => {
    if (!/^\w{3,16}$/.test(username)) throw 'a name has 3 to 16 letters, digits or underscores'
    const account = { id: username, username, uuid: '', kind: 'offline' as const }
    return (accounts = { accounts: [...accounts.accounts, account], selected: username })
  },
  account_status: () => (wish.has('skins') ? 'ok' : 'needs_relogin'),
  start_microsoft_login: async () => {
    await wait(300)
    if (wish.has('no-microsoft'))
      return emit('auth://microsoft', { phase: 'error', message: 'This launcher cannot sign in with Microsoft. Offline accounts work.', code: 'no-application' })
    const code = { user_code: 'KRT9 W2LM', verification_uri: 'https://example.org', message: '' }
    emit('auth://microsoft', { phase: 'code', ...code })
  },

  launch: ({ instanceId }) => void play(instanceId),
  cancel_op: ({ instanceId }) => void cancelled.add(instanceId),
  get_running: () => [...running],
  unreadable_instances: () => [],
  stop: ({ instanceId }) => {
    running.delete(instanceId)
    emit('launch://exited', { instance_id: instanceId, code: 1, error: null, needs_relogin: false, cancelled: false })
  },

  minecraft_versions: ({ includeSnapshots }) =>
    ['1.21.4', '25w03a', '1.21.1', '1.20.1', '1.12.2', '1.7.10']
      .map(id => ({ id, kind: id.includes('w') ? 'snapshot' : 'release' }))
      .filter(({ kind }) => includeSnapshots || kind === 'release'),
  loader_versions: ({ minecraftVersion }) =>
    minecraftVersion === '1.7.10' ? [] : ['0.16.9', '0.16.8', '0.16.0-beta.1'].map(version => ({ version, stable: !version.includes('beta') })),
  supported_loaders: ({ minecraftVersion }) =>
    minecraftVersion === '1.7.10' ? ['vanilla', 'forge'] : ['vanilla', 'fabric', 'quilt', 'forge', 'neoforge'],
  list_java_runtimes: () => runtimes,
  java_info: () => ({
    system: null,
    runtimes,
    required_major: 21,
    policy: 'auto',
    custom_path: null,
  }),
  cache_size: () => 48_300_000,
  clear_cache: () => 0,

  read_log: () => log,
  tail_log: ({ offset }) => ({ content: log.slice(offset), offset: log.length, reset: offset === 0 }),
  upload_log: () => ({ id: 'x7Kq', url: 'https://example.org/x7Kq', raw: '', shortened: false }),
  list_worlds: () => worlds,
  world_icon: ({ folder }) => `/scene/${folder.length}`,
  delete_world: ({ folder }) => void (worlds = worlds.filter(world => world.folder !== folder)),
  backup_world: () => wait(1500).then(() => 'New World_2026-10-31_20-00-00.zip'),
  export_world: () => wait(1500).then(() => '/home/player/Downloads/New-World.zip'),
  list_world_backups: () => (wish.has('empty-places') ? [] : places.backups),
  list_datapacks: () => (wish.has('empty-places') ? [] : places.datapacks),
  install_datapack: () => wait(800).then(() => 'sky-islands-2.2.zip'),
  list_servers: () => servers,
  save_servers: args => void (servers = args.servers),
  ping_server: ({ address }) => wait(200 + address.length * 20).then(() => places.pingOf(address)),
  get_playercount: () => ({ main: { online: true, players_online: 1284, players_max: 2000 }, queue: { online: true, players_online: 12, players_max: 0 }, timestamp: null }),
  get_news: () => ({ title: 'Season 9 has begun', body: 'A new map, and the harbour is open again.\n\nThe old world can be downloaded until Sunday.' }),
  toggle_star: () => true,
  list_screenshots: () => screenshots,
  screenshot_thumb: ({ path }) => path,
  delete_screenshot: ({ name }) => void (screenshots = screenshots.filter(one => one.name !== name)),
  cli_ready: () => {
    if (wish.has('installing'))
      emit('modpack://progress', { instance_id: instances[1]!.id, stage: 'downloading', message: '', current: 1200, total: 3200 })
    return { open: wish.has('pack-file') ? '/home/player/Downloads/Our Home.mrpack' : null, command: wish.has('share') ? 'vornick://install' : null }
  },
  ...packCommands(emit, cancelled, wish.has('stopped')),
  ...content,
  ...sharing,
  set_modpack_locked: ({ instanceId, locked }) => void (find(instanceId).modpack_locked = locked),
  ...skinCommands(Number(wish.get('skins') ?? 0), wish.has('skins')),
  window_is_maximized: () => false,
  ...launcherCommands(wish.has('update')),
}

export const native: NonNullable<Window['native']> = {
  async call(name, args) {
    await wait(wish.has('slow') ? 1200 : 5)
    const command = commands[name as keyof Commands] as ((args: object) => unknown) | undefined
    if (!command) throw `the stand-in has no command "${name}"`
    return structuredClone((await command(args)) ?? null)
  },
  on(event, handler) {
    if (!handlers.has(event)) handlers.set(event, new Set())
    handlers.get(event)!.add(handler)
    return () => void handlers.get(event)!.delete(handler)
  },
}
