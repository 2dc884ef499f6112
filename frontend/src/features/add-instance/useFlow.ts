import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { failureOf } from '../../native/errors'
import type { BlockedFile, Instance } from '../../native/records'
import { call, on } from '../../native/transport'
import type { ManualFiles } from '../../parts/manual-downloads/ManualDownloads'
import { showError } from '../../state/ui'
import { useShown } from '../../ui/useShown'
import { advance, startFlow, type Effect, type FlowEvent, type Inspection, type PackFile, type PackRequest, type Tab } from './flow'

export interface FlowActions {
  onCreated: (instance: Instance) => void
  /**
   * Starts an install or an update. Settled once that needs the dialog no longer: it has begun, has come to nothing, or
   * was refused, which is thrown. Without `optional` nobody was asked.
   */
  onInstall: (request: Exclude<PackRequest, { kind: 'packwiz' }>, optional: string[] | null, manualMods: ManualFiles) => Promise<void>
  onClose: () => void
}

const cancelPreflight = () => void call('cancel_op', { instanceId: '__preflight__' }).catch(() => {})

/** Runs the dialog's state: does what its events ask for, and brings the answers back to it. */
export function useFlow(tab: Tab, actions: FlowActions) {
  const [flow, setFlow] = useState(() => startFlow(tab))
  const latest = useRef(flow)
  const shown = useShown()

  const send = (event: FlowEvent) => {
    const [next, ...effects] = advance(latest.current, event)
    latest.current = next
    setFlow(next)
    effects.forEach(run)
  }
  const run = (effect: Effect) => {
    if (effect.do === 'close') return actions.onClose()
    if (effect.do === 'report') return showError(effect.error)
    if (effect.do === 'cancel preflight') return cancelPreflight()
    const { number } = effect
    const fail = (type: 'failed' | 'unrecognized') => (error: unknown) => send({ type, number, error: failureOf(error) })
    /** An installation goes on without the dialog, and its failure must show all the same. */
    const failInstall = (error: unknown) => (shown.current ? fail('failed') : showError)(error)
    if (effect.do === 'recognize')
      recognize(effect.file).then(found => send({ type: 'recognized', number, ...found }), fail('unrecognized'))
    else if (effect.do === 'inspect') inspect(effect.request).then(answer => send({ type: 'inspected', number, answer }), fail('failed'))
    else if (effect.request.kind !== 'packwiz')
      actions
        .onInstall(effect.request, effect.asked ? effect.chosen : null, effect.manual)
        .then(() => send({ type: 'install ended' }), failInstall)
    else create(effect.request, effect.chosen, effect.asked).then(actions.onCreated, failInstall)
  }

  const report = useEffectEvent(send)
  useEffect(() => {
    const end = on('pack://preflight', progress => report({ type: 'progress', progress }))
    return () => {
      end()
      if (latest.current.preflight !== null) cancelPreflight()
    }
  }, [])
  return { flow, send }
}

/** Finds out what a file holds. One without a path is first written to the disk. */
async function recognize(file: PackFile): Promise<{ tab: Tab; request: PackRequest }> {
  const path =
    file.path ?? (await call('write_temp_pack', { filename: file.name, bytes: new Uint8Array(await file.arrayBuffer!()) }))
  const { kind, source, unsup } = await call('detect_pack_file', { path })
  const name = file.name.replace(/\.[^.]*$/, '')
  if (kind === 'packwiz') {
    const url = await call('extract_packwiz_pack', { path })
    return { tab: 'packwiz', request: { kind, url, name: '', file: name, unsup, publicKey: null, meta: null, ...file.packwiz } }
  }
  const tab = source === 'modrinth' ? 'modrinth' : 'curseforge'
  return { tab, request: { kind: 'file', source: tab, path, name } }
}

async function inspect(request: PackRequest): Promise<Inspection> {
  if (request.kind === 'modpack' || request.kind === 'update') {
    const { source, projectId, versionId } = request
    const found = await call('preflight_modpack', { source, projectId, versionId })
    return request.kind === 'update' ? { optional: [], blocked: await missingOf(request.instance, found.blocked) } : found
  }
  if (request.kind === 'file') return call('preflight_modpack_file', { filePath: request.path, source: request.source })
  const [found, jvmArgs] = await Promise.all([partsOf(request), jvmArgsOf(request)])
  return jvmArgs.length > 0 ? { jvmArgs, rest: found } : found
}

type PackwizRequest = Extract<PackRequest, { kind: 'packwiz' }>

async function partsOf({ url, unsup }: PackwizRequest): Promise<Inspection> {
  if (unsup) return { groups: await call('inspect_packwiz_flavors', { url }) }
  return { optional: await call('inspect_packwiz', { url }), blocked: [] }
}

/** What the link wants, else the pack's author. No signature covers the latter, so a signed pack is not asked. */
async function jvmArgsOf({ url, unsup, publicKey, meta }: PackwizRequest) {
  if (meta?.jvmArgs?.length) return meta.jvmArgs
  return unsup && publicKey ? [] : call('inspect_packwiz_jvm_args', { url })
}

const create = ({ name, url, unsup, publicKey, meta }: PackwizRequest, chosen: string[], asked: boolean) =>
  call('create_packwiz_instance', {
    name,
    url,
    unsup,
    meta,
    optional: asked ? chosen : null,
    flavors: unsup ? chosen : null,
    publicKey: unsup ? publicKey : null,
  })

/** The files that an update has to ask for: of parts that the player has, and not there already. */
async function missingOf({ id, optional_mods }: Instance, blocked: BlockedFile[]) {
  const present = await call('list_mods', { instanceId: id }).catch(() => [])
  const chosen = new Set((optional_mods ?? []).map(part => part.split(':')[0])) // the rest names a file of the old version
  return blocked
    .filter(file => file.required || chosen.has(file.project_id))
    .filter(file => !present.some(mod => !mod.missing && mod.project_id === file.project_id && mod.version_id === file.file_id))
    .map(file => ({ ...file, required: true }))
}
