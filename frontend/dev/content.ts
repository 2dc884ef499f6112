// What is installed in an instance, and mods to add to it.
import type { Commands } from '../src/native/commands'
import type { BlockedFile, InstalledMod, SearchHit } from '../src/native/records'
import { emblem } from './packs'

const wait = (time: number) => new Promise(done => setTimeout(done, time))

const known = [
  ['Lantern Lights', 'Lamps, lanterns and candles for long evenings.'],
  ['Swift Chunks', 'Draws the world in half the time, on old machines too.'],
  ['Bridges | Piers', 'Spans "any" river.'],
  ['Common Ground', 'What several mods share.'],
  ['Elsewhere: A World Generator with a Rather Long Name for Such a Small Mod', 'New valleys, new hills.'],
  ['Harvest Fields', 'Twelve crops, four seasons.'],
  ['Signal', 'Railways that know where they go.'],
  ['Bookworm', 'Reads the quest book aloud.'],
]
const places = ['', 'Amber', 'Brook', 'Cinder', 'Dune', 'Ember', 'Fjord', 'Glade', 'Harbour', 'Island', 'Juniper', 'Kelp', 'Lagoon', 'Meadow']

const titleOf = (index: number) => {
  const round = Math.floor(index / known.length)
  const place = [places[Math.floor(round / places.length)], places[round % places.length]].filter(Boolean).join(' ')
  return (place && `${place} `) + known[index % known.length]![0]
}

const file = (index: number, pack: boolean): InstalledMod => {
  const kind = index % 13 === 12 ? 'shaderpacks' : index % 7 === 6 ? 'resourcepacks' : 'mods'
  const filename = `${titleOf(index === 9 ? 1 : index).toLowerCase().replaceAll(/[^a-z]+/g, '-')}-${index % 4}.${index % 10}.0.${kind === 'mods' ? 'jar' : 'zip'}`
  const local = index % 11 === 5
  return {
    name: filename,
    filename,
    path: `${kind}/${filename}`,
    side: 'client',
    category: kind,
    enabled: index % 9 !== 4,
    managed: pack && index % 5 !== 3 && !local,
    source: local ? 'local' : index % 3 === 2 ? 'curseforge' : 'modrinth',
    project_id: local ? null : `p${index}`,
    version_id: local ? null : 'v12',
    version: null,
    title: null,
    description: null,
    icon_url: null,
  }
}

const hit = (source: string, type: string) => (index: number): SearchHit => {
  const title = titleOf(index)
  const [, description] = known[index % known.length]!
  return {
    project_id: `p${index}`,
    slug: title.toLowerCase(),
    title,
    description: description!,
    icon_url: index % 9 === 7 ? null : emblem(index + 30),
    downloads: Math.round(9_400_000 / (index + 1)),
    author: ['lampwright', 'Team Kestrel', 'northbound'][index % 3]!,
    project_type: type,
    versions: ['1.21.1'],
    source,
    categories: ['decoration', 'utility'],
    date_modified: new Date(Date.now() - index * index * 86_400_000).toISOString(),
    follows: 10,
    banner_url: null,
  }
}

const blockedFile = (projectId: string): BlockedFile => {
  const title = titleOf(Number(projectId.slice(1)))
  const filename = `${title.toLowerCase().replaceAll(/[^a-z]+/g, '-')}-3.4.0.jar`
  return { id: projectId, project_id: projectId, file_id: 'v14', filename, name: title, url: 'https://example.org', required: true, sha1: null }
}

/** The instances with packs have most of their content from there. */
export function contentCommands(count: number) {
  const lists = new Map<string, InstalledMod[]>()
  const list = (id: string) => {
    if (!lists.has(id)) lists.set(id, Array.from({ length: count }, (_, index) => file(index, ['lanterns', 'depths'].includes(id))))
    return lists.get(id)!
  }
  const change = (id: string, edit: (mod: InstalledMod) => InstalledMod[], path: string) =>
    void lists.set(id, list(id).flatMap(mod => (mod.path === path ? edit(mod) : mod)))
  const install = async ({ instanceId, projectId, source }: { instanceId: string; projectId: string; source: string }) => {
    await wait(900)
    const { title, description, icon_url } = hit(source, 'mod')(Number(projectId.slice(1)))
    const item = { ...file(Number(projectId.slice(1)), false), source, name: title, title, description, icon_url, version: '3.4.0', version_id: 'v14' }
    lists.set(instanceId, [...list(instanceId).filter(mod => mod.project_id !== projectId), { ...item, title: null }])
    return { item, dependencies: projectId === 'p0' ? ['Common Ground'] : [] }
  }
  return {
    list_mods: ({ instanceId }) => list(instanceId),
    mod_info: async ({ source, projectId }) => {
      await wait(100)
      const { title, description, icon_url } = hit(source, 'mod')(Number(projectId.slice(1)))
      return { title, description, icon_url, version: '3.2.0' }
    },
    set_content_enabled: ({ instanceId, path, enabled }) => change(instanceId, mod => [{ ...mod, enabled }], path),
    remove_content: ({ instanceId, path }) => change(instanceId, () => [], path),
    search_content: async ({ query, source, projectType, offset }) => {
      await wait(250)
      const all = Array.from({ length: 53 }, (_, index) => hit(source, projectType)(index))
      return all.filter(({ title }) => title.toLowerCase().includes(query.toLowerCase())).slice(offset, offset + 20)
    },
    install_content: install,
    install_content_version: install,
    blocked_content: ({ projectId, source }) =>
      source === 'curseforge' && Number(projectId.slice(1)) % 2 === 0 ? [blockedFile(projectId)] : [],
    content_updates: async ({ instanceId }) => {
      await wait(600)
      const newer = list(instanceId).filter((mod, index) => !mod.managed && mod.project_id && index % 4 === 0)
      return {
        updates: newer.map(({ source, project_id }) => ({ key: `${source}:${project_id}`, version: '3.4.0', blocked: [] })),
        failed: [{ name: 'Lantern Lights', reason: 'network error: versions -> 503 Service Unavailable', code: 'busy' }],
        unavailable: ['Old Doors'],
      }
    },
    update_selected_content: async ({ keys }) => wait(1500).then(() => ({ updated: keys.map(() => 'Lantern Lights'), failed: [], unavailable: [] })),
    write_export_file: ({ name, ext }) => `/home/player/Downloads/${name}.${ext}`,
    reveal_path: () => null,
    open_dir: () => null,
  } satisfies { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown }
}
