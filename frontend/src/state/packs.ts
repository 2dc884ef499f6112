import type { Instance, ModpackStatus, QuickPlay } from '../native/records'
import { call } from '../native/transport'
import { findInstance, flushInstance, refreshInstances } from './instances'
import { begin, launchInstance } from './operations'
import { clearError, showError } from './ui'

type PackCommand = 'sync_modpack' | 'repair_modpack' | 'reinstall_modpack' | 'sync_from_shared'

async function maintain(id: string, start: () => Promise<null>) {
  clearError()
  await flushInstance(id)
  await begin('maintaining', id, start)
}

/** Its progress and its end come as events; a refusal is thrown. */
export const workOnPack = (id: string, command: PackCommand) => maintain(id, () => call(command, { instanceId: id }))

/** Does again what has stopped, be it an update or a repair; else fetches what is missing. */
export function tryAgain(id: string, status: ModpackStatus | null) {
  const { stopped, shared_copy } = status ?? {}
  if (shared_copy) return workOnPack(id, 'sync_from_shared')
  return workOnPack(id, stopped?.replace_players ? 'reinstall_modpack' : stopped?.force ? 'repair_modpack' : 'sync_modpack')
}

/** Goes on with what has stopped, without the files that the player was told of. */
export const goOnWithout = (id: string, status: ModpackStatus | null) =>
  maintain(id, () => call(status?.shared_copy ? 'sync_from_shared' : 'sync_modpack', { instanceId: id, goOn: true }))

/** Moves to a version of the pack, or checks the present one when there is none given. */
export const updatePack = (id: string, versionId: string | null, manualMods: [string, string][]) =>
  maintain(id, () => call('update_modpack', { instanceId: id, versionId, manualMods }))

/** For changes that the native side makes to an instance's record: after the page's own, and shown at once. */
async function change(id: string, make: () => Promise<unknown>) {
  await flushInstance(id)
  try {
    await make()
  } finally {
    await refreshInstances()
  }
}

export const setPackLocked = (id: string, locked: boolean) =>
  change(id, () => call('set_modpack_locked', { instanceId: id, locked }))

export async function switchBranch(id: string, url: string) {
  await change(id, () => call('switch_packwiz_branch', { id, url }))
  await workOnPack(id, 'sync_modpack')
}

const storeFlavors = (id: string, flavors: string[]) => change(id, () => call('set_packwiz_flavors', { id, flavors }))

export async function changeFlavors(id: string, flavors: string[]) {
  await storeFlavors(id, flavors)
  await workOnPack(id, 'sync_modpack')
}

/** Whether the pack has one current version, to which each launch brings the instance. */
export const followsSource = ({ pack, featured }: Instance) => featured || pack.kind === 'packwiz'

/** Whether the player still has to choose among the pack's flavours before its first launch. */
export const needsFlavors = ({ pack, unsup_flavors }: Instance) => pack.kind === 'packwiz' && pack.unsup && unsup_flavors === null

export async function launchWithFlavors(id: string, flavors: string[], quickPlay: QuickPlay | null) {
  try {
    await storeFlavors(id, flavors)
  } catch (error) {
    return showError(error)
  }
  if (findInstance(id)) await launchInstance(id, quickPlay)
}
