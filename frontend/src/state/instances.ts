import { create } from 'zustand'
import type { Instance, ModpackStatus, QuickPlay } from '../native/records'
import { call } from '../native/transport'
import { RecordEditor } from './recordEditor'
import { getSettings, receiveSettings } from './settings'
import { clearViewErrors, saveTyped, showError } from './ui'
import { forgetKnown } from './useNative'

interface Instances {
  instances: Instance[]
  selectedId: string | null
  /** The pack state of the selected instance. */
  modStatus: ModpackStatus | null
}

export const useInstances = create<Instances>(() => ({ instances: [], selectedId: null, modStatus: null }))

const { getState: get, setState: set } = useInstances
const editors = new Map<string, RecordEditor<Instance>>()
/** How an instance's last game ended, where it has crashed. */
export const exitCodes = new Map<string, number | undefined>()

export const findInstance = (id: string | null) => get().instances.find(instance => instance.id === id)

const show = (record: Instance) =>
  set(({ instances }) => ({ instances: instances.map(old => (old.id === record.id ? record : old)) }))

function edited(record: Instance): Instance {
  const known = editors.get(record.id)
  known?.receive(record)
  return known?.value ?? record
}

/** Where the selected one is gone, another is selected at once: this one if there is such, else the default. */
export function receiveInstances(instances: Instance[], instead: string | null = null) {
  const { instances: before, selectedId } = get()
  set({ instances: instances.map(edited) })
  for (const { id } of before) {
    if (findInstance(id)) continue
    editors.delete(id)
    exitCodes.delete(id)
    forgetKnown(id)
  }
  if (selectedId !== null && !findInstance(selectedId)) selectInstance(findInstance(instead) ? instead : defaultInstanceId())
}

export async function refreshInstances(instead?: string | null) {
  receiveInstances(await call('get_instances'), instead)
}

/** The only way to change an instance: shows the change at once, saves it, and answers whether it was saved. */
export async function patchInstance(id: string, fields: Partial<Instance>) {
  const record = findInstance(id)
  if (!record) return false
  const editor =
    editors.get(id) ??
    new RecordEditor(record, {
      show,
      save: changes => call('update_instance', { id, changes }),
      load: () => call('get_instance', { id }),
      refused: showError,
    })
  editors.set(id, editor)
  return editor.patch(fields)
}

/** The game must not go to a world or a server that is gone. */
export function forgetTarget(id: string, isGone: (target: QuickPlay) => boolean) {
  const target = findInstance(id)?.auto_join
  if (target && isGone(target)) void patchInstance(id, { auto_join: null })
}

export const flushInstance = async (id: string) => (await editors.get(id)?.flush()) ?? true
export const flushInstances = async () => (await Promise.all([...editors.keys()].map(flushInstance))).every(Boolean)

export const shownInstances = () =>
  getSettings()?.show_featured === false ? get().instances.filter(instance => !instance.featured) : get().instances

/** What is selected when nothing else says so. */
export const defaultInstanceId = () => (shownInstances().find(i => i.featured) ?? shownInstances()[0])?.id ?? null

let lastStatus = 0

export async function refreshModStatus() {
  const mine = ++lastStatus
  const { selectedId: instanceId } = get()
  if (instanceId === null) return
  const modStatus = await call('modpack_status', { instanceId }).catch(() => null)
  if (modStatus && mine === lastStatus) set({ modStatus })
}

/** Selects without telling the native side. */
export function showSelected(id: string | null) {
  saveTyped()
  if (get().selectedId !== null && get().selectedId !== id) clearViewErrors()
  set({ selectedId: id, modStatus: null })
  void refreshModStatus()
}

export function selectInstance(id: string | null) {
  showSelected(id)
  if (id === null) return
  const settings = getSettings()
  if (settings) receiveSettings({ ...settings, selected_instance: id }) // as the native side does now
  call('set_active_instance', { instanceId: id }).catch(() => {})
}

export async function deleteInstance(id: string, forGood: boolean) {
  await flushInstance(id) // nothing is saved to what is gone
  try {
    await call('delete_instance', { instanceId: id, forGood })
  } finally {
    await refreshInstances() // it may have been gone before
  }
}
