// Worlds, servers and screenshots of a player who has some.
import type { DatapackInfo, Screenshot, ServerEntry, ServerStatus, WorldBackup, WorldInfo } from '../src/native/records'

const hour = 3_600_000

const world = (folder: string, fields: Partial<WorldInfo>): WorldInfo => ({
  folder,
  name: folder,
  icon: false,
  last_played: 0,
  game_mode: 0,
  hardcore: false,
  difficulty: 2,
  version_name: '1.21.1',
  size_bytes: 48_000_000,
  datapack_count: 0,
  seed: 1,
  seed_text: '-4172144997902289642',
  starred: false,
  ...fields,
})

const many = ['Copper mines', 'Test world 3', 'Redstone lab', 'The long way home, chapter two: over the mountains', 'Sandbox', 'Flat']
export const worlds: WorldInfo[] = [
  world('New World', { name: 'Evening base', icon: true, last_played: Date.now() - 2 * hour, size_bytes: 1_900_000_000, datapack_count: 3, starred: true }),
  world('Last chance', { hardcore: true, difficulty: 3, icon: true, last_played: Date.now() - 26 * hour }),
  world('Cloud city', { game_mode: 1, difficulty: 0, icon: true, last_played: Date.now() - 90 * 24 * hour, version_name: '1.20.4' }),
  world('Old map', { game_mode: 2, difficulty: -1, version_name: null, seed: null, seed_text: null }),
  world('Power cut', { game_mode: -1, difficulty: -1, version_name: null, seed: null, seed_text: null }),
  ...many.map((name, i) => world(name, { icon: i % 2 === 0, last_played: Date.now() - (i + 3) * 70 * hour, game_mode: i % 4 })),
]

export const backups: WorldBackup[] = ['New World_2026-10-30_22-14-05.zip', 'New World_2026-10-12_18-01-44.zip', 'Last chance_2026-09-02_09-30-00.zip'].map(
  (filename, i) => ({ filename, size_bytes: 1_100_000_000 / (i + 1), modified: Date.now() - i * 400 * hour }),
)

export const datapacks: DatapackInfo[] = [
  { filename: 'sky-islands-2.1.zip', name: 'Sky islands', enabled: true, is_dir: false, size_bytes: 2_400_000, source: 'modrinth', project_id: 'sky', version_id: 'v21' },
  { filename: 'my_recipes', name: 'my recipes', enabled: true, is_dir: true, size_bytes: 12_000 },
  { filename: 'old-caves.zip.disabled', name: 'old caves', enabled: false, is_dir: false, size_bytes: 840_000 },
]

const status = (fields: Partial<ServerStatus>): ServerStatus => ({
  online: true,
  motd: '',
  version: 'Paper 1.21.1',
  players_online: 0,
  players_max: 20,
  favicon: null,
  ping_ms: 30,
  error: null,
  ...fields,
})
const places: [string, string, ServerStatus | null, boolean?][] = [
  ['The village', 'village.example.org', status({ motd: '§6§lThe village§r §7since 2014\n§aSeason 9 has begun!', players_online: 7 }), true],
  ['Sky games', 'play.sky.example', status({ motd: '        §b§lSKY§f§lGAMES §8| §7mini games\n   §eNew: §fcloud race', players_online: 4812, players_max: 10_000, ping_ms: 120 })],
  ['192.168.1.20:25570', '192.168.1.20:25570', null],
  ['Far away', 'far.example.net', status({ motd: 'A server on the other side of the world, with a message that does not fit into one line of a small window', ping_ms: 620, players_online: 2 })],
]
export const servers: ServerEntry[] = places.map(([name, ip, , starred]) => ({ name, ip, featured: false, starred: starred ?? false }))
export const pingOf = (address: string) =>
  places.find(([, ip]) => ip === address)?.[2] ?? { ...status({ error: 'connection timed out', version: null, players_max: 0, ping_ms: 0 }), online: false }

export const screenshots = (count: number): Screenshot[] =>
  Array.from({ length: count }, (_, i) => ({
    instance: i % 5 === 4 ? 'deep-dark' : 'skyblock-evenings',
    name: `2026-10-${String(30 - (i % 30)).padStart(2, '0')}_20.14.${String(i % 60).padStart(2, '0')}.png`,
    path: `/scene/${i}`,
    size: 1_800_000 + i * 9000,
    modified: Date.now() - i * 9 * hour,
    starred: i === 3,
  }))
