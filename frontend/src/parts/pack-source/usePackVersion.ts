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

const providerProject = ({ pack }: Instance) => (pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null)

/** The versions of a pack that comes from a provider, the newest first. */
function usePackVersions(instance: Instance) {
  const { kind } = instance.pack
  const projectId = providerProject(instance)
  return useNative(projectId && `modpack-versions:${kind}:${projectId}`, () => askOnce(kind, projectId!)).value
}

const versionName = ({ pack }: Instance, id: string, versions: ContentVersion[] | undefined) =>
  pack.kind === 'packwiz' ? id : versions?.find(version => version.version_id === id)?.version_number

function newerVersion(status: ModpackStatus | null, versions: ContentVersion[] | undefined) {
  const installed = versions?.findIndex(version => version.version_id === status?.installed_version) ?? -1
  return installed > 0 ? versions![0] : undefined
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
