import type { ContentVersion, Instance, ModpackStatus } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'

/** The versions of packs at their providers, for as long as they are news. */
const asked = new Map<string, Promise<ContentVersion[]>>()
const lifetime = 10 * 60_000 // milliseconds

function askOnce(source: string, projectId: string) {
  const key = `${source}:${projectId}`
  const known = asked.get(key)
  if (known) return known
  const answer = call('modpack_versions', { source, projectId })
  asked.set(key, answer)
  setTimeout(() => asked.delete(key), lifetime)
  answer.catch(() => asked.delete(key))
  return answer
}

/** For lists to choose from, which show what there is now. */
export function askAnew(source: string, projectId: string) {
  asked.delete(`${source}:${projectId}`)
  return askOnce(source, projectId)
}

const providerProject = ({ pack }: Instance) => (pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null)

/** The versions of a pack that comes from a provider, the newest first. */
function usePackVersions(instance: Instance) {
  const { kind } = instance.pack
  const projectId = providerProject(instance)
  return useNative(projectId && `modpack-versions:${kind}:${projectId}`, () => askOnce(kind, projectId!)).value
}

const versionName = ({ pack }: Instance, id: string, versions: ContentVersion[] | undefined) =>
  pack.kind === 'packwiz' ? id : versions?.find(version => version.version_id === id)?.version_number

const order = new Intl.Collator('en', { numeric: true })
const gameOf = ({ game_versions }: ContentVersion) => game_versions.toSorted(order.compare).at(-1) ?? ''

/** Never one for an older game, for which some packs have news too: worlds do not survive the way back. */
function newerVersion(status: ModpackStatus | null, versions: ContentVersion[] = []) {
  const at = versions.findIndex(version => version.version_id === status?.installed_version)
  return versions.slice(0, Math.max(at, 0)).find(version => order.compare(gameOf(version), gameOf(versions[at]!)) >= 0)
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
export const useNewerVersion = (instance: Instance, status: ModpackStatus | null) => newerVersion(status, usePackVersions(instance))

/** The installed version and the latest, as players call them. Fails when a provider cannot be asked. */
export async function askPackVersions(instance: Instance, status: ModpackStatus) {
  const projectId = providerProject(instance)
  const versions = projectId ? await askOnce(instance.pack.kind, projectId) : undefined
  const nameOf = (id: string) => versionName(instance, id, versions) ?? id
  const newer = newerVersion(status, versions)
  return {
    installed: status.installed_version && nameOf(status.installed_version),
    latest: newer?.version_number ?? nameOf(status.latest_version),
    hasUpdate: status.update_available || newer !== undefined,
  }
}
