import type { Translate } from '../i18n/TranslationScope'
import type { InstallResult } from '../native/records'
import { call } from '../native/transport'
import { findInstance, selectInstance } from '../state/instances'
import { sayError } from '../state/say'
import { pushToast } from '../state/toasts'
import { showView } from '../state/ui'
import { downloadByHand } from './manual-downloads/downloadByHand'

/** The last installation of each project: the next one waits for it, so that the version stays which was chosen last. */
const last = new Map<string, Promise<unknown>>()

function inTurn<T>(project: string[], install: () => Promise<T>): Promise<T> {
  const key = project.join()
  const installed = last.get(key)?.then(install, install) ?? install()
  last.set(key, installed)
  return installed
}

interface Wanted {
  instanceId: string
  /** What the player calls it. */
  name: string
  projectId: string
  /** "mod", "resourcepack" or "shader". */
  projectType: string
  source: string
  /** Without one the best version is taken. */
  versionId?: string | undefined
}

/** Installs content, after the player has downloaded what the launcher may not fetch. Answers null when they did not. */
export const installContent = (wanted: Wanted) =>
  inTurn([wanted.instanceId, wanted.source, wanted.projectId], () => installNow(wanted))

async function installNow({ name, versionId, ...project }: Wanted): Promise<InstallResult | null> {
  // Only CurseForge has such files.
  const blocked = project.source === 'curseforge' ? await call('blocked_content', { ...project, versionId: versionId ?? null }) : []
  const manualMods = await downloadByHand(name, blocked)
  if (!manualMods) return null
  if (versionId) return call('install_content_version', { ...project, versionId, manualMods })
  return call('install_content', { ...project, manualMods })
}

/** Tells why something could not be installed, to a player who may have gone on to something else since they asked for it. */
export const tellRefusal = (instanceId: string, name: string, error: unknown) =>
  pushToast(`${findInstance(instanceId)?.name ?? instanceId}: ${name}: ${sayError(error)}`, 'error', () => {
    selectInstance(instanceId)
    showView('mods')
  })

export const installedText = (t: Translate, { item: { name }, dependencies: { length: n } }: InstallResult) =>
  n > 0 ? t('addContent.installedDeps', { name, n, count: n }) : t('addContent.installedToast', { name })

interface WantedDatapack {
  instanceId: string
  /** The folder of the world that gets it. */
  world: string
  projectId: string
  source: string
  versionId: string
}

export const installDatapack = (wanted: WantedDatapack) =>
  inTurn([wanted.instanceId, wanted.world, wanted.source, wanted.projectId], () => call('install_datapack', wanted))
