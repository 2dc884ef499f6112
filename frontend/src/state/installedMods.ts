import type { ContentFailure, InstalledMod, ModInfo } from '../native/records'
import { call } from '../native/transport'
import { runPool } from '../native/runPool'
import { sayError } from './say'
import { askAgain, askSteadily, changeKnown, editKnown, useNative } from './useNative'

// The content of each instance. The folder tells it at once; names and pictures come from the providers, later.

const listKey = (instanceId: string) => `mods:${instanceId}`

/** Names a file, also where the player has one of the same name as the pack's. */
export const modKey = ({ managed, path }: InstalledMod) => `${managed ? 'pack' : 'own'}:${path}`
/** Names a project among those of all providers. */
export const projectKey = ({ source, project_id }: InstalledMod) => `${source}:${project_id}`
export const displayName = ({ title, name }: InstalledMod) => title || name

/** Why something failed: a line for each reason, after the names of all that it befell. */
export function reasonsOf(failed: readonly ContentFailure[]) {
  const names = new Map<string, string[]>()
  for (const { name, reason, code } of failed) {
    const text = sayError({ message: reason, code })
    names.set(text, [...(names.get(text) ?? []), name])
  }
  return [...names].map(([reason, all]) => `${all.join(', ')}: ${reason}`).join('\n')
}

export const useInstalledMods = (instanceId: string | null) =>
  useNative(instanceId && listKey(instanceId), () => readMods(instanceId!))

export const reloadMods = (instanceId: string) => askAgain(listKey(instanceId))

export const loadMods = (instanceId: string) => askSteadily(listKey(instanceId), () => readMods(instanceId))

/** Sorted by name as known by now. Until the next load nothing moves, whatever becomes known. */
async function readMods(instanceId: string) {
  const mods = await call('list_mods', { instanceId })
  const named = mods.map(mod => {
    const shown = withInfo(mod)
    return { shown, name: displayName(shown).toLowerCase() }
  })
  return named.sort((a, b) => order.compare(a.name, b.name)).map(({ shown }) => shown)
}

const order = new Intl.Collator(undefined, { numeric: true })

/** Shows a change at once, while the native side makes it. */
export const changeMods = (instanceId: string, show: (mods: InstalledMod[]) => InstalledMod[], make: () => Promise<unknown>) =>
  changeKnown(listKey(instanceId), show, make)

/** What the providers say of a version, which stays as it is: kept for the next start, too. */
const infos = new Map<string, ModInfo>()
const infoKey = ({ source, project_id, version_id }: InstalledMod) => `mi:${source}:${project_id}:${version_id ?? ''}`

function knownInfo(mod: InstalledMod) {
  const key = infoKey(mod)
  const known = infos.get(key)
  if (known) return known
  try {
    const info = JSON.parse(localStorage.getItem(key) ?? 'null') as ModInfo | null
    if (info) infos.set(key, info)
    return info
  } catch {
    return null // as if it were not there
  }
}

function withInfo(mod: InstalledMod): InstalledMod {
  const info = mod.project_id ? knownInfo(mod) : null
  if (!info) return mod
  const title = info.title ?? mod.title
  const description = info.description ?? mod.description
  const icon_url = info.icon_url ?? mod.icon_url
  const version = mod.version ?? info.version
  const same = title === mod.title && description === mod.description && icon_url === mod.icon_url && version === mod.version
  return same ? mod : { ...mod, title, description, icon_url, version } // the same one does not draw again
}

const lacksInfo = (mod: InstalledMod) => mod.project_id !== null && !knownInfo(mod)?.title

/** Asks for what is not known yet of the mods, and shows what came once a frame. What cannot be had is left out. */
export async function fillInfos(instanceId: string, mods: readonly InstalledMod[], stop: AbortSignal) {
  let frame = 0
  const show = () => {
    frame = 0
    editKnown<InstalledMod[]>(listKey(instanceId), shown => shown.map(withInfo))
  }
  await runPool(mods.filter(lacksInfo), 8, async mod => {
    if (stop.aborted) return
    const { source, project_id, version_id } = mod
    try {
      const info = await call('mod_info', { instanceId, source, projectId: project_id!, versionId: version_id })
      infos.set(infoKey(mod), info)
      frame ||= requestAnimationFrame(show)
      localStorage.setItem(infoKey(mod), JSON.stringify(info))
    } catch {
      // It shows by its file's name.
    }
  })
}

/** The mods with all that is to be had of them. */
export async function withInfos(instanceId: string, mods: readonly InstalledMod[]) {
  await fillInfos(instanceId, mods, new AbortController().signal)
  return mods.map(withInfo)
}
