import type { Failure } from '../../native/errors'
import type { ManualFiles } from '../../parts/manual-downloads/ManualDownloads'
import type { BlockedFile, FlavorGroup, Instance, OptionalComponent, PackInstallMeta, PreflightProgress } from '../../native/records'

export type Tab = 'custom' | 'modrinth' | 'curseforge' | 'packwiz' | 'import'

/** A pack that the user wants as an instance, or another version of the one that an instance has. */
export type PackRequest =
  | { kind: 'modpack'; source: string; projectId: string; versionId: string; name: string }
  | { kind: 'update'; source: string; projectId: string; versionId: string; name: string; instance: Instance }
  | { kind: 'file'; source: string; path: string; name: string }
  | {
      kind: 'packwiz'
      url: string
      name: string
      /** The file that it came in, which stands for a name until the pack's own is known. */
      file?: string
      unsup: boolean
      publicKey: string | null
      meta: PackInstallMeta | null
    }

/** A file that may hold a pack. One that was dropped on the window may have no path, only contents. */
export interface PackFile {
  name: string
  path?: string | undefined
  arrayBuffer?: () => Promise<ArrayBuffer>
  /** How to treat a packwiz pack, where the user has said so; else the pack decides. */
  packwiz?: { unsup: boolean; publicKey: string | null }
}

export const packFileAt = (path: string): PackFile => ({ path, name: path.split('/').at(-1)! })

/** What was found out about a pack before it is installed. */
export type Inspection =
  | { optional: OptionalComponent[]; blocked: BlockedFile[] }
  | { groups: FlavorGroup[] }
  | { jvmArgs: string[]; rest: Inspection }

/** Between choosing a pack and its instance. */
export type Step =
  | { kind: 'choosing' } // no pack yet: the tabs show
  | { kind: 'recognizing'; file: PackFile }
  | { kind: 'inspecting'; request: PackRequest; progress: PreflightProgress | null }
  | { kind: 'jvm args'; request: PackRequest; jvmArgs: string[]; rest: Inspection }
  | { kind: 'optional'; request: PackRequest; components: OptionalComponent[]; blocked: BlockedFile[] }
  | { kind: 'flavors'; request: PackRequest; groups: FlavorGroup[] }
  | { kind: 'blocked'; request: PackRequest; chosen: string[]; files: BlockedFile[] }
  | { kind: 'installing'; request: PackRequest; chosen: string[]; manual: ManualFiles }
  | { kind: 'failed'; request: PackRequest; error: Failure }

export interface Flow {
  tab: Tab
  step: Step
  /** Counts what was begun; an answer with an older number comes too late. */
  number: number
  /** The number of the one preflight that the native side works on, also after its request was given up. */
  preflight: number | null
  /** The user is asked whether to stop. What would install something waits for the answer. */
  confirming: boolean
  /** The pack has parts to choose from. Else nobody was asked, which is not the same as wanting none. */
  asked: boolean
}

export type FlowEvent =
  | { type: 'tab'; tab: Tab }
  | { type: 'file'; file: PackFile }
  | { type: 'recognized'; number: number; tab: Tab; request: PackRequest }
  | { type: 'unrecognized'; number: number; error: Failure }
  | { type: 'request'; request: PackRequest }
  | { type: 'progress'; progress: PreflightProgress }
  | { type: 'inspected'; number: number; answer: Inspection }
  | { type: 'failed'; number: number; error: Failure }
  | { type: 'jvm args'; taken: boolean }
  | { type: 'chosen'; ids: string[] }
  | { type: 'downloaded'; manual: ManualFiles }
  | { type: 'install ended' }
  | { type: 'retry' }
  | { type: 'back' | 'escape' | 'backdrop' | 'close' }
  | { type: 'keep' | 'cancel' }

/** What the dialog has to do because of an event. Answers come back as events with the same number. */
export type Effect =
  | { do: 'recognize'; number: number; file: PackFile }
  | { do: 'inspect'; number: number; request: PackRequest }
  | { do: 'install'; number: number; request: PackRequest; chosen: string[]; asked: boolean; manual: ManualFiles }
  | { do: 'cancel preflight' }
  | { do: 'report'; error: Failure }
  | { do: 'close' }

const noMeta: PackInstallMeta = {
  icon: null,
  banner: null,
  description: null,
  newsUrl: null,
  playercountUrl: null,
  minMemoryMb: null,
  maxMemoryMb: null,
  jvmArgs: null,
  sharedBy: null,
}

type Result = [Flow, ...Effect[]]

export const startFlow = (tab: Tab): Flow => ({
  tab,
  step: { kind: 'choosing' },
  number: 0,
  preflight: null,
  confirming: false,
  asked: false,
})

export function advance(flow: Flow, event: FlowEvent): Result {
  const { step } = flow
  switch (event.type) {
    case 'tab': {
      if (step.kind === 'installing') return [flow]
      const [next, ...effects] = giveUp(flow)
      return [{ ...next, tab: event.tab }, ...effects]
    }
    case 'file':
      if (step.kind !== 'choosing') return [flow]
      return begin(flow, { kind: 'recognizing', file: event.file }, number => ({ do: 'recognize', number, file: event.file }))
    case 'recognized':
      if (event.number !== flow.number) return [flow]
      return inspect({ ...flow, tab: event.tab }, event.request)
    case 'unrecognized':
      if (event.number !== flow.number) return [flow]
      return [{ ...flow, step: { kind: 'choosing' }, confirming: false }, { do: 'report', error: event.error }]
    case 'request':
      return step.kind === 'choosing' ? inspect(flow, event.request) : [flow]
    case 'retry':
      return step.kind === 'failed' ? inspect(flow, step.request) : [flow]

    case 'progress':
      if (step.kind !== 'inspecting' || flow.preflight !== flow.number) return [flow]
      return [{ ...flow, step: { ...step, progress: event.progress } }]
    case 'inspected':
      return inspected(flow, event.number, event.answer)
    case 'failed':
      return failed(flow, event.number, event.error)

    case 'jvm args':
      if (step.kind !== 'jvm args') return [flow]
      return decide(flow, withJvmArgs(step.request, event.taken ? step.jvmArgs : []), step.rest)
    case 'chosen':
      return choose(flow, event.ids)
    case 'downloaded':
      if (step.kind !== 'blocked') return [flow]
      return install(flow, step.request, step.chosen, event.manual)
    case 'install ended':
      return step.kind === 'installing' ? [{ ...flow, step: { kind: 'choosing' } }] : [flow]

    case 'keep':
      if (!flow.confirming) return [flow]
      return step.kind === 'installing'
        ? install({ ...flow, confirming: false }, step.request, step.chosen, step.manual)
        : [{ ...flow, confirming: false }]
    case 'cancel': {
      const [next, ...effects] = giveUp(flow)
      return [next, ...effects, { do: 'close' }]
    }
    default:
      return leave(flow, event.type)
  }
}

/** Steps in which the user has something to decide or to read. */
const isQuestion = ({ kind }: Step) => ['jvm args', 'optional', 'flavors', 'blocked', 'failed'].includes(kind)
const isWork = ({ kind }: Step) => kind === 'recognizing' || kind === 'inspecting'

function leave(flow: Flow, way: 'back' | 'escape' | 'backdrop' | 'close'): Result {
  const { step, confirming } = flow
  if (confirming) return [way === 'escape' ? { ...flow, confirming: false } : flow]
  if (way === 'back') return giveUp(flow)
  if (isQuestion(step)) return way === 'escape' ? giveUp(flow) : [{ ...flow, confirming: true }]
  if (isWork(step)) return way === 'backdrop' ? [flow] : [{ ...flow, confirming: true }]
  return [flow, { do: 'close' }] // an install under way goes on without the dialog
}

function begin(flow: Flow, step: Step, effect: (number: number) => Effect): Result {
  const number = flow.number + 1
  return [{ ...flow, number, step, confirming: false }, effect(number)]
}

const usesPreflight = (request: PackRequest) => request.kind === 'modpack' || request.kind === 'update'

function inspect(flow: Flow, request: PackRequest): Result {
  const { confirming } = flow
  const [next, effect] = begin(flow, { kind: 'inspecting', request, progress: null }, number => ({ do: 'inspect', number, request }))
  const shown = { ...next, confirming }
  if (!usesPreflight(request)) return [shown, effect!]
  // Preflights share their key and their reports: a cancelled one has to end before the next begins.
  return flow.preflight === null ? [{ ...shown, preflight: next.number }, effect!] : [shown]
}

/** Drops the request. Its answers come too late from now on. */
function giveUp(flow: Flow): Result {
  if (flow.step.kind === 'choosing') return [flow]
  const cancels = flow.preflight === flow.number
  const next: Flow = { ...flow, number: flow.number + 1, step: { kind: 'choosing' }, confirming: false }
  return cancels ? [next, { do: 'cancel preflight' }] : [next]
}

/** After the end of a preflight that nobody waits for any more, the one that waited for it begins. */
function endPreflight(flow: Flow, number: number): Result {
  if (flow.preflight !== number) return [flow]
  const { step } = flow
  if (number === flow.number || step.kind !== 'inspecting' || !usesPreflight(step.request)) return [{ ...flow, preflight: null }]
  return [{ ...flow, preflight: flow.number }, { do: 'inspect', number: flow.number, request: step.request }]
}

function inspected(before: Flow, number: number, answer: Inspection): Result {
  const [flow, ...effects] = endPreflight(before, number)
  const { step } = flow
  if (number !== flow.number || step.kind !== 'inspecting') return [flow, ...effects]
  const [next, ...more] = decide(flow, step.request, answer)
  return [next, ...effects, ...more]
}

function withJvmArgs(request: PackRequest, jvmArgs: string[]): PackRequest {
  return request.kind === 'packwiz' ? { ...request, meta: { ...noMeta, ...request.meta, jvmArgs } } : request
}

/** Begins with what the user has to decide, if there is anything. */
function decide(before: Flow, request: PackRequest, answer: Inspection): Result {
  const flow = { ...before, asked: 'optional' in answer && answer.optional.length > 0 }
  if ('rest' in answer) return [{ ...flow, step: { kind: 'jvm args', request, ...answer } }]
  if ('groups' in answer) {
    if (answer.groups.length === 0) return install(flow, request, [], [])
    return [{ ...flow, step: { kind: 'flavors', request, groups: answer.groups } }]
  }
  const asking: Flow = { ...flow, step: { kind: 'optional', request, components: answer.optional, blocked: answer.blocked } }
  return flow.asked ? [asking] : choose(asking, [])
}

function failed(before: Flow, number: number, error: Failure): Result {
  const [flow, ...effects] = endPreflight(before, number)
  const { step } = flow
  if (number !== flow.number || (step.kind !== 'inspecting' && step.kind !== 'installing')) return [flow, ...effects]
  return [{ ...flow, step: { kind: 'failed', request: step.request, error } }]
}

function choose(flow: Flow, chosen: string[]): Result {
  const { step } = flow
  if (step.kind === 'flavors') return install(flow, step.request, chosen, [])
  if (step.kind !== 'optional') return [flow]
  const files = step.blocked.filter(file => file.required || chosen.includes(file.id))
  if (files.length === 0) return install(flow, step.request, chosen, [])
  return [{ ...flow, step: { kind: 'blocked', request: step.request, chosen, files } }]
}

function install(flow: Flow, request: PackRequest, chosen: string[], manual: ManualFiles): Result {
  const next: Flow = { ...flow, step: { kind: 'installing', request, chosen, manual } }
  return flow.confirming ? [next] : [next, { do: 'install', number: flow.number, request, chosen, asked: flow.asked, manual }]
}
