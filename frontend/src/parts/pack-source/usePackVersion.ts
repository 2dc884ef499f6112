import type { Instance, ModpackStatus } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'

/** Names of versions by their ids, which never change. */
const names = new Map<string, string>()

/**
 * What players call the installed version of a pack. Providers know it by an id; nothing is answered until its name is
 * known.
 */
export function usePackVersion({ pack }: Instance, status: ModpackStatus | null) {
  const id = status?.installed_version
  const source = pack.kind
  const projectId = pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null
  const wanted = projectId && id && !names.has(id)
  useNative(wanted ? `pack-version:${id}` : null, async () => {
    for (const { version_id, version_number } of await call('modpack_versions', { source, projectId: projectId! }))
      names.set(version_id, version_number)
  })
  if (!id || source === 'none') return undefined
  return source === 'packwiz' ? id : names.get(id)
}
