import type { ContentVersion, Instance, McVersion, ModpackStatus } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'

/** What providers and Mojang were asked, for as long as the answers are news. */
const asked = new Map<string, Promise<unknown>>()
const lifetime = 10 * 60_000 // milliseconds

function askOnce<T>(key: string, ask: () => Promise<T>) {
  const known = asked.get(key)
  if (known) return known as Promise<T>
  const answer = ask()
  asked.set(key, answer)
  setTimeout(() => asked.delete(key), lifetime)
  answer.catch(() => asked.delete(key))
  return answer
}

const askVersions = (source: string, projectId: string) =>
  askOnce(`${source}:${projectId}`, () => call('modpack_versions', { source, projectId }))

/** The versions of the game, the newest first. */
const askGames = () => askOnce('games', () => call('minecraft_versions', { includeSnapshots: true }))

/** For lists to choose from, which show what there is now. */
export function askAnew(source: string, projectId: string) {
  asked.delete(`${source}:${projectId}`)
  return askVersions(source, projectId)
}

const providerProject = ({ pack }: Instance) => (pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null)

/** The versions of a pack that comes from a provider, the newest first. */
function usePackVersions(instance: Instance) {
  const { kind } = instance.pack
  const projectId = providerProject(instance)
  return useNative(projectId && `modpack-versions:${kind}:${projectId}`, () => askVersions(kind, projectId!)).value
}

const versionName = ({ pack }: Instance, id: string, versions: ContentVersion[] | undefined) =>
  pack.kind === 'packwiz' ? id : versions?.find(version => version.version_id === id)?.version_number

/** Worlds do not survive the way to an older game. Whatever Mojang's list does not show to be newer may be older. */
function keepsWorlds({ game_versions }: ContentVersion, game: string, games: McVersion[]) {
  if (game_versions.includes(game)) return true
  const placeOf = (version: string) => games.findIndex(({ id }) => id === version)
  const places = game_versions.map(placeOf).filter(place => place >= 0) // providers mix other words in
  return places.length > 0 && places.every(place => place < placeOf(game))
}

function newerVersion(instance: Instance, status: ModpackStatus | null, versions: ContentVersion[] = [], games: McVersion[] = []) {
  const at = versions.findIndex(version => version.version_id === status?.installed_version)
  return versions.slice(0, Math.max(at, 0)).find(version => keepsWorlds(version, instance.minecraft_version, games))
}

/**
 * What players call the installed version of a pack. Providers know it by an id; nothing is answered until its name is
 * known.
 */
export function usePackVersion(instance: Instance, status: ModpackStatus | null) {
  const versions = usePackVersions(instance)
  const id = status?.installed_version
  return id && instance.pack.kind !== 'none' ? versionName(instance, id, versions) : undefined
}

/** The version that a provider has for an instance which only moves when the player says so. */
export function useNewerVersion(instance: Instance, status: ModpackStatus | null) {
  const games = useNative(providerProject(instance) && 'games', askGames).value
  return newerVersion(instance, status, usePackVersions(instance), games)
}

/** The installed version and the latest, as players call them. Fails when a provider cannot be asked. */
export async function askPackVersions(instance: Instance, status: ModpackStatus) {
  const projectId = providerProject(instance)
  const versions = projectId ? await askVersions(instance.pack.kind, projectId) : undefined
  const nameOf = (id: string) => versionName(instance, id, versions) ?? id
  const newer = newerVersion(instance, status, versions, versions && (await askGames().catch(() => [])))
  return {
    installed: status.installed_version && nameOf(status.installed_version),
    latest: newer?.version_number ?? nameOf(status.latest_version),
    hasUpdate: status.update_available || newer !== undefined,
  }
}
