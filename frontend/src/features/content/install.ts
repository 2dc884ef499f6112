import type { Translate } from '../../i18n/TranslationScope'
import type { InstallResult } from '../../native/records'
import { call } from '../../native/transport'
import { downloadByHand } from '../../parts/manual-downloads/downloadByHand'
import type { ProjectType } from './content'

interface Wanted {
  instanceId: string
  /** What the player calls it. */
  name: string
  projectId: string
  projectType: ProjectType
  source: string
  /** Without one the best version is taken. */
  versionId?: string | undefined
}

/** The last installation of each project: the next one waits for it, so that the version stays which was chosen last. */
const last = new Map<string, Promise<unknown>>()

/** Installs content, after the player has downloaded what the launcher may not fetch. Answers null when they did not. */
export function installContent(wanted: Wanted) {
  const key = [wanted.instanceId, wanted.source, wanted.projectId].join()
  const begin = () => installNow(wanted)
  const install = last.get(key)?.then(begin, begin) ?? begin()
  last.set(key, install)
  return install
}

async function installNow({ name, versionId, ...project }: Wanted): Promise<InstallResult | null> {
  // Only CurseForge has such files.
  const blocked = project.source === 'curseforge' ? await call('blocked_content', { ...project, versionId: versionId ?? null }) : []
  const manualMods = await downloadByHand(name, blocked)
  if (!manualMods) return null
  if (versionId) return call('install_content_version', { ...project, versionId, manualMods })
  return call('install_content', { ...project, manualMods })
}

export const installedText = (t: Translate, { item: { name }, dependencies: { length: n } }: InstallResult) =>
  n > 0 ? t('addContent.installedDeps', { name, n, count: n }) : t('addContent.installedToast', { name })
