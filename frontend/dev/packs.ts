import type { Commands } from '../src/native/commands'
import type { ContentVersion, FilterOptions, FlavorGroup, ImportCandidate, OptionalComponent, SearchHit } from '../src/native/records'
import { instance } from './fixtures'

// Modpacks as the providers would answer them, with drawings in place of their pictures.

const wait = (time: number) => new Promise(done => setTimeout(done, time))
const svg = (width: number, height: number, shapes: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${shapes}</svg>`)}`

/** A skyline of blocks below a low sun. */
function scene(seed: number) {
  const hue = (seed * 67) % 360
  const height = (x: number, layer: number) =>
    Math.round((3 + layer + 2.4 * Math.sin(x / (2.2 + layer) + seed * (layer + 1)) + 1.6 * Math.sin(x * 0.9 + seed)) * 1.1)
  const layers = [0, 1, 2].map(layer => {
    const blocks = Array.from({ length: 32 }, (_, x) => {
      const top = 18 - Math.max(height(x, 2 - layer) + 4 - layer * 3, 1)
      return `<rect x="${x * 20}" y="${top * 20}" width="20.5" height="360"/>`
    })
    return `<g fill="hsl(${hue + 18 * layer} ${42 - layer * 6}% ${46 - layer * 15}%)">${blocks.join('')}</g>`
  })
  const sky = `<linearGradient id="s" x2="0" y2="1"><stop stop-color="hsl(${hue + 190} 60% 32%)"/><stop offset="1" stop-color="hsl(${hue + 20} 85% 74%)"/></linearGradient><rect width="640" height="360" fill="url(#s)"/>`
  const sun = `<rect x="${80 + ((seed * 97) % 420)}" y="${40 + ((seed * 31) % 80)}" width="60" height="60" fill="hsl(${hue + 40} 100% 88%)"/>`
  return svg(640, 360, sky + sun + layers.join(''))
}

export const emblem = (seed: number) => {
  const cells = Array.from({ length: 12 }, (_, i) => ((seed * 7919 + i * i * 104729) >> 3) & 1)
  const pixels = cells.flatMap((on, i) => {
    const [x, y] = [i % 3, Math.floor(i / 3)]
    return on ? [x, 4 - x].map(column => `<rect x="${14 + column * 14}" y="${20 + y * 14}" width="14.3" height="14.3"/>`) : []
  })
  return svg(98, 98, `<rect width="98" height="98" fill="hsl(${(seed * 67) % 360} 45% 24%)"/><g fill="hsl(${(seed * 67 + 30) % 360} 90% 72%)">${pixels.join('')}</g>`)
}

const titles = [
  ['Lanterns & Ledgers', 'Run a trading town at the edge of the known map, with seasons, caravans and a ledger that never lies.'],
  ['Fabric Essentials', 'A fast, tidy game for everyone: better performance, better pictures, nothing that changes how you play.'],
  ['Hollow Depths', 'The surface is lost. Dig, farm by candle light, and find out what hums below.'],
  ['Skyward Gardens', 'A quiet skyblock with 240 quests, bees and a railway between the islands.'],
  ['Ironroot', 'Technology that grows: breed machines from seeds and wire a forest together.'],
  ['The Long Winter (Hardcore)', 'One life, temperature, thirst and wolves. Bring friends.'],
  ['Cogs of the Old Empire: A Story in Nine Chapters', 'Steam, intrigue and a very large clock.'],
  ['Tiny', 'Twelve mods.'],
  ['Monsters of the Mist', 'Catch, raise and trade more than four hundred creatures.'],
  ['Starward', 'From a mud hut to a space station, with a rocket that you design yourself.'],
]

const makers = ['amberfield', 'Team Kestrel', 'northbound', 'Marzipan']
const kinds = ['adventure', 'quests', 'technology', 'magic', 'lightweight', 'multiplayer']

const pack = (source: string) => (index: number): SearchHit => {
  const [title, description] = titles[index % titles.length]!
  const round = Math.floor(index / titles.length)
  return {
    project_id: `${source}-${index}`,
    slug: `pack-${index}`,
    title: title! + (round ? ` ${round + 1}` : ''),
    description: description!,
    icon_url: index % 9 === 7 ? null : emblem(index + 3),
    downloads: Math.round(4_200_000 / (index * index + 1)),
    author: makers[index % 4]!,
    project_type: 'modpack',
    versions: ['1.21.1'],
    source,
    categories: [kinds[index % 6]!, kinds[(index + 2) % 6]!],
    date_modified: new Date(Date.now() - index * index * 86_400_000).toISOString(),
    follows: 100,
    banner_url: index % 5 === 4 ? null : scene(index + 1),
  }
}

const all = (source: string) => Array.from({ length: 53 }, (_, index) => pack(source)(index))

const options = (source: string): FilterOptions => ({
  categories: kinds.map(id => ({ id, name: id[0]!.toUpperCase() + id.slice(1), icon: '' })),
  licenses: [{ id: 'mit', name: 'MIT License', icon: '' }],
  gameVersions: ['1.21.4', '1.21.1', '1.20.1', '1.19.2', '1.18.2', '1.16.5', '1.12.2', '1.7.10'],
  loaders: ['fabric', 'forge', 'neoforge', 'quilt'],
  sorts: ['relevance', 'downloads', 'follows', 'newest', 'updated'],
  supportsEnvironment: source === 'modrinth',
  supportsAdvancedFacets: source === 'modrinth',
})

const versions: ContentVersion[] = Array.from({ length: 14 }, (_, i) => ({
  version_id: `v${14 - i}`,
  version_number: `${3 - Math.floor(i / 5)}.${5 - (i % 5)}.0${i === 1 ? '-beta.2' : ''}`,
  game_versions: [i < 6 ? '1.21.1' : '1.20.1'],
  loaders: ['fabric'],
}))

const body = `## What is it?
A pack for people who like **building things that last**. Everything is tied together by a quest book that you may ignore.

| Part | How much |
|---|---|
| Mods | 214 |
| Quests | 380 |
| Memory | 6 GB |

### Getting started
1. Make a world of the type *Old Shores*.
2. Talk to the lighthouse keeper.
3. Keep the [guide](https://example.org) open.

> Servers are welcome. Please tell us how it went!

\`\`\`java
// for pack makers
Registry.register("lantern", new Lantern(15));
\`\`\`
`

const parts: OptionalComponent[] = [
  ['shaders', 'Evening Light shaders', 'Soft shadows and coloured light. Wants a good graphics card.', false, 'client'],
  ['map', 'World map', 'A full-screen map with markers.', true, 'client'],
  ['voice', 'Proximity voice chat', 'Talk to players near you. The server needs it, too.', false, 'both'],
  ['sounds', 'Ambient sounds', null, true, 'client'],
  ['hard', 'Hard mode', 'Hunger and night are serious.', false, 'both'],
].map(([id, name, description, preset, side]) => ({ id, name, description, default: preset, side, category: 'mods' }) as OptionalComponent)

const blocked = ['Blueprint Tools', 'Old Shores Terrain', 'Creature Sounds'].map((name, i) => ({
  id: i === 2 ? 'sounds' : `b${i}`,
  project_id: `${i}`,
  file_id: `${i}`,
  filename: `${name.replaceAll(' ', '-')}-1.21.1-4.${i}.jar`,
  name,
  url: 'https://example.org',
  required: i < 2,
  sha1: null,
}))

const flavors: FlavorGroup[] = [
  {
    id: 'light',
    name: 'Lighting',
    description: 'How the world is lit. You can change this **later** in the instance settings.',
    side: 'client',
    choices: [
      { id: 'plain', name: 'As in the game', description: null, default: true },
      { id: 'soft', name: 'Soft', description: 'Smooth shadows for most machines.', default: false },
      { id: 'full', name: 'Full shaders', description: 'For new graphics cards. [Pictures](https://example.org)', default: false },
    ],
  },
  ...['Mini map', 'Recipe book'].map(name => ({
    id: name,
    name,
    description: `The ${name.toLowerCase()} in the corner of the screen.`,
    side: 'both',
    choices: [
      { id: `${name}_on`, name: 'On', description: null, default: true },
      { id: `${name}_off`, name: 'Off', description: null, default: false },
    ],
  })),
]

const importable = ['Family server', 'Skyblock again', 'Snapshot tests'].map(
  (name, i): ImportCandidate => ({
    source: i === 1 ? 'modrinth' : 'prism',
    key: name,
    name,
    minecraft: ['1.20.1', '1.21.1', '25w03a'][i]!,
    loader: ['forge', 'fabric', 'vanilla'][i]!,
    loader_version: null,
    group: i === 0 ? 'Together' : null,
    icon: i === 2 ? null : emblem(i + 20),
    path: '',
    notes: null,
    pack_provider: null,
    pack_id: null,
    pack_version: null,
  }),
)

type Emit = (event: 'pack://preflight', payload: { stage: string; current: number; total: number }) => void

export function packCommands(emit: Emit, cancelled: Set<string>, stopped: boolean) {
  const preflight = async () => {
    cancelled.delete('__preflight__')
    for (let step = 0; step <= 10; step++) {
      if (cancelled.has('__preflight__')) throw 'the operation was cancelled'
      emit('pack://preflight', { stage: 'download', current: step * 4_100_000, total: 41_000_000 })
      await wait(120)
    }
    return { optional: parts, blocked }
  }
  const search = async ({ source, query, offset }: { source: string; query: string; offset: number }) => {
    await wait(250)
    return all(source)
      .filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()))
      .slice(offset, offset + 20)
  }
  return {
    search_modpacks: search,
    modpack_filter_options: ({ source }) => options(source),
    content_filter_options: ({ source }) => options(source),
    modpack_versions: () => versions,
    content_versions: () => versions,
    content_detail: async ({ projectId, source }) => {
      const hit = all(source).find(one => one.project_id === projectId) ?? { ...pack(source)(3), description: '' }
      await wait(300)
      return { ...hit, id: projectId, body, url: 'https://example.org', gallery: [1, 4, 7, 9, 12, 15].map(i => ({ url: scene(i), title: i % 2 ? 'The old harbour' : null })) }
    },
    content_changelog: () => '- New island: *Amber Reef*\n- Fixed trains that left without their passengers\n- Updated 31 mods',
    modpack_status: ({ instanceId }) => ({
      name: instanceId,
      installed_version: '3.3.0',
      latest_version: '3.5.0',
      update_available: true,
      complete: false,
      failed: ['mods/old-shores.jar', 'mods/creatures.jar'],
      failures: ['old-shores', 'creatures'].map(name => ({ path: `mods/${name}.jar`, reason: 'the server did not answer' })),
      stopped: stopped
        ? {
            version: '3.5.0',
            failures: ['lamps', 'doors', 'stairs'].map(name => ({
              path: `mods/${name}-2.0.1.jar`,
              reason: name === 'lamps' ? 'a web page came in its place' : `GET https://files.example.org/mods/${name}-2.0.1.jar -> 403 Forbidden`,
            })),
            can_go_on: true,
          }
        : null,
      minecraft_version: '1.21.1',
      neoforge_version: null,
    }),
    update_modpack: () => null,
    sync_modpack: () => null,
    preflight_modpack: preflight,
    preflight_modpack_file: preflight,
    scan_manual_mods: ({ wanted }) => wanted.slice(0, 1).map(({ filename }) => [filename, `/home/player/Downloads/${filename}`]),
    validate_manual_mod: () => true,
    featured_packs: () => [],
    list_packwiz_branches: () => ['main', '1.20', 'beta'].map(name => ({ name, pack_url: `https://example.org/${name}/pack.toml` })),
    inspect_packwiz: () => parts,
    inspect_packwiz_flavors: () => flavors,
    write_temp_pack: ({ filename }) => `/data/imported/${filename}`,
    detect_pack_file: ({ path }) => (path.endsWith('.mrpack') ? { kind: 'mrpack', source: 'modrinth', unsup: false } : { kind: 'curseforge', source: 'curseforge', unsup: false }),
    extract_packwiz_pack: () => 'file:///data/imported/pack.toml',
    scan_importable: () => importable,
    resolve_packwiz_share: () => ({
      pack_url: 'https://packs.example.org/lanterns/main/pack.toml',
      name: 'Lanterns & Ledgers',
      description: 'Our town, our rules.\nNew people spawn at the harbour; ask Juniper for a house.',
      unsup: true,
      shared_by: 'Juniper',
      icon: emblem(3),
      banner: scene(1),
      signing_key: null,
      news_url: null,
      playercount_url: null,
      min_memory_mb: 2048,
      max_memory_mb: 6144,
      jvm_args: ['-XX:+UseG1GC', '-XX:MaxGCPauseMillis=40'],
    }),
    pick_path: ({ folder }) => (folder ? '/home/player/Games' : '/home/player/Skyward Gardens.mrpack'),
    create_packwiz_instance: ({ name, url }) => instance({ id: 'packwiz', name: name || 'Lanterns', pack: { kind: 'packwiz', url, unsup: true } }),
  } satisfies { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown }
}
