import type { ContentVersion, Instance, ModpackStatus } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'

/** The versions of packs at their providers, which are asked once while the page lives. */
const asked = new Map<string, Promise<ContentVersion[]>>()

function askOnce(source: string, projectId: string) {
  const key = `${source}:${projectId}`
  const answer = asked.get(key) ?? call('modpack_versions', { source, projectId })
  asked.set(key, answer)
  answer.catch(() => asked.delete(key))
  return answer
}

/** The versions of a pack that comes from a provider, the newest first. */
function usePackVersions({ pack }: Instance) {
  const projectId = pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null
  return useNative(projectId && `modpack-versions:${pack.kind}:${projectId}`, () => askOnce(pack.kind, projectId!)).value
}

/**
 * What players call the installed version of a pack. Providers know it by an id; nothing is answered until its name is
 * known.
 */
export function usePackVersion(instance: Instance, status: ModpackStatus | null) {
  const versions = usePackVersions(instance)
  const id = status?.installed_version
  if (!id || instance.pack.kind === 'none') return undefined
  return instance.pack.kind === 'packwiz' ? id : versions?.find(version => version.version_id === id)?.version_number
}

/** The version that a provider has for an instance which only moves when the player says so. */
export function useNewerVersion(instance: Instance, status: ModpackStatus | null) {
  const versions = usePackVersions(instance)
  const installed = versions?.findIndex(version => version.version_id === status?.installed_version) ?? -1
  return installed > 0 ? versions![0] : undefined
}
