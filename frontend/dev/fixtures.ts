import type { Account, Instance, LauncherSettings } from '../src/native/records'

export const settings: LauncherSettings = {
  default_max_memory_mb: 4096,
  default_min_memory_mb: 512,
  java_policy: 'auto',
  java_path: null,
  theme: 'ambrel-grey',
  accent_color: null,
  reduce_motion: false,
  high_contrast: false,
  close_to_tray: false,
  locale: 'en',
  pseudo_localize: false,
  record_playtime: true,
  show_playtime: true,
  playtime_in_hours: false,
  discord_rpc: true,
  show_featured: true,
  auto_update: true,
  dev_mode: false,
  launch_behavior: 'keep',
  console_on_launch: false,
  console_on_crash: true,
  console_on_quit: false,
  default_resolution: null,
  start_minimized: false,
  pre_launch_command: null,
  post_exit_command: null,
  curseforge_api_key: null,
  download_concurrency: 16,
  manual_download_folders: ['/home/player/Downloads'],
  selected_instance: 'skyblock-evenings',
  instance_folders: [
    { id: 'f1', name: 'With friends', color: '#3b82f6', collapsed: false },
    { id: 'f2', name: 'Old worlds', color: null, collapsed: true },
  ],
  last_version: '0.7.0',
}

export const accounts: Account[] = [
  { id: 'a1', username: 'Juniper', uuid: '', kind: 'offline' },
  { id: 'a2', username: 'PlayerOne', uuid: '', kind: 'microsoft' },
]

export function instance(fields: Partial<Instance> & Pick<Instance, 'id' | 'name'>): Instance {
  return {
    minecraft_version: '1.21.1',
    loader: 'fabric',
    loader_version: { channel: 'stable' },
    max_memory_mb: null,
    min_memory_mb: null,
    java_path: null,
    java_policy: null,
    extra_jvm_args: [],
    resolution: null,
    pre_launch_command: null,
    post_exit_command: null,
    pack: { kind: 'none' },
    featured: false,
    pinned: false,
    icon: null,
    banner: null,
    logo: null,
    modpack_locked: true,
    news_url: null,
    playercount_url: null,
    show_news: true,
    show_playercount: true,
    created_at: '2026-03-02T18:20:00Z',
    last_played: null,
    playtime_seconds: 0,
    notes: null,
    tags: [],
    folder_id: null,
    optional_mods: [],
    unsup_flavors: null,
    unsup_public_key: null,
    pinned_settings: null,
    account_override: null,
    auto_join: null,
    share: null,
    shared_by: null,
    ...fields,
  }
}

const picture = (shapes: string, width: number, height: number, background: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${background}"/>${shapes}</svg>`,
  )}`

export const instances: Instance[] = [
  instance({
    id: 'skyblock-evenings',
    name: 'Skyblock evenings',
    icon: 'builtin:gem',
    pinned: true,
    last_played: '2026-10-30T20:14:00Z',
    playtime_seconds: 151_200,
    tags: ['skyblock', 'coop'],
    pinned_settings: ['max_memory'],
    playercount_url: 'play.example.org',
    news_url: 'https://example.org/news.json',
    show_playercount: true,
    show_news: true,
  }),
  instance({
    id: 'deep-dark',
    name: 'Deep Dark expedition',
    icon: 'builtin:shield',
    loader: 'neo_forge',
    minecraft_version: '1.20.1',
    playtime_seconds: 3900,
    auto_join: { kind: 'server', ip: 'mc.example.org' },
    notes: 'Meet at the old portal on Friday.\nBring candles, and the map of the second floor.',
    pinned_settings: ['max_memory', 'java', 'resolution', 'open_settings'],
    tags: ['hard'],
  }),
  instance({
    id: 'redstone',
    name: 'Redstone lab',
    icon: 'builtin:zap',
    banner: picture('<circle cx="420" cy="90" r="60" fill="#fde68a"/><path d="M0 300L250 60L480 300zM300 300L600 120V300z" fill="#7c2d12"/>', 600, 300, '#ea580c'),
    logo: picture('<text x="200" y="75" text-anchor="middle" font-family="serif" font-size="64" fill="white">REDSTONE</text>', 400, 100, 'none'),
    loader: 'vanilla',
    minecraft_version: '1.21.4',
  }),
  instance({ id: 'castle', name: 'The castle by the river that never ends', icon: 'builtin:crown', folder_id: 'f1' }),
  instance({ id: 'farm', name: 'Farm life', icon: 'builtin:heart', loader: 'quilt', folder_id: 'f1', tags: ['coop'] }),
  instance({ id: 'beta', name: 'Beta memories', loader: 'vanilla', minecraft_version: 'b1.7.3', folder_id: 'f2' }),
  instance({
    id: 'lanterns',
    name: 'Lanterns & Ledgers',
    icon: 'builtin:star',
    pack: { kind: 'packwiz', url: 'https://packs.example.org/lanterns/main/pack.toml', unsup: true },
    modpack_locked: false,
    shared_by: 'Juniper',
    pinned_settings: ['modpack_actions', 'branch', 'flavors'],
  }),
  instance({
    id: 'depths',
    name: 'Hollow Depths',
    icon: 'builtin:gem',
    pack: { kind: 'curseforge', project_id: '41822', file_id: 'v12' },
    optional_mods: ['2:1'],
  }),
  instance({ id: 'hardcore', name: 'Hardcore', icon: 'builtin:sword', loader: 'forge', minecraft_version: '1.12.2' }),
]

const themes = ['Better Adventures', 'All the Blocks 10', 'Cobblestone Express', 'Vaults & Ventures', 'Sky Odyssey: Director’s Cut']
const makers = ['', ' (Hardcore)', ' - Season 4', ' Lite', ' with the whole family from the village server']
const kinds = ['fabric', 'forge', 'neo_forge', 'quilt', 'vanilla'] as const

/** As many instances as a collector has, with names of all lengths. */
export const manyInstances = (count: number) =>
  Array.from({ length: count }, (_, i) =>
    instance({
      id: `many-${i}`,
      name: themes[i % 5]! + makers[Math.floor(i / 5) % 5] + (i < 25 ? '' : ` ${Math.floor(i / 25) + 1}`),
      loader: kinds[i % 5]!,
      minecraft_version: ['1.21.1', '1.20.1', '1.19.2', '24w14potato'][i % 4]!,
      icon: ['builtin:sword', null, 'builtin:star', 'builtin:heart'][i % 4]!,
      folder_id: ['f1', null, null, 'f2', null][i % 5]!,
      tags: i % 6 === 0 ? ['exploration and adventure', 'quests', 'magic', 'technology', 'kitchen sink'] : [],
    }),
  )

export const log = (length: number) => Array.from({ length }, (_, i) => {
  const time = `[20:${String(14 + Math.floor(i / 60)).padStart(2, '0')}:${String(i % 60).padStart(2, '0')}]`
  if (i % 41 === 7) return `${time} [Render thread/WARN]: Missing sound for event: minecraft:item.goat_horn.play`
  if (i % 97 === 50)
    return `${time} [Server thread/ERROR]: Could not load chunk\njava.io.IOException: Truncated region file\n\tat net.example.Region.read(Region.java:${i})`
  if (i % 5 === 3) return `${time} [Worker-Main-${i % 7}/DEBUG]: Baked model ${i}`
  return `${time} [Render thread/INFO]: Created: 1024x512x${i % 4} minecraft:textures/atlas/blocks.png-atlas`
}).join('\n')
