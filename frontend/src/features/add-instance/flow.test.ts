import { expect, test } from 'vitest'
import type { BlockedFile, OptionalComponent } from '../../native/records'
import { advance, startFlow, type Effect, type Flow, type FlowEvent, type PackRequest } from './flow'

const pack = (versionId: string): PackRequest => ({ kind: 'modpack', source: 'modrinth', projectId: 'p', versionId, name: 'Pack' })
const file: PackRequest = { kind: 'file', source: 'curseforge', path: '/a.zip', name: 'a' }
const packwiz: PackRequest = { kind: 'packwiz', url: 'u', name: '', unsup: true, publicKey: null, meta: null }
const part = (id: string) => ({ id }) as OptionalComponent
const byHand = (id: string, required: boolean) => ({ id, required, filename: `${id}.jar` }) as BlockedFile

const request = (wanted: PackRequest): FlowEvent => ({ type: 'request', request: wanted })
const answer = (number: number, optional: OptionalComponent[] = [], blocked: BlockedFile[] = []): FlowEvent => ({
  type: 'inspected',
  number,
  answer: { optional, blocked },
})
const dropped: FlowEvent = { type: 'file', file: { name: 'a.zip' } }
const event = (type: 'back' | 'escape' | 'backdrop' | 'close' | 'keep' | 'cancel' | 'retry' | 'install ended'): FlowEvent => ({ type })

/** What comes of the events: the step, what was done, and whether the user is being asked. */
function play(events: FlowEvent[]) {
  let flow: Flow = startFlow('modrinth')
  const done: string[] = []
  for (const one of events) {
    const [next, ...effects] = advance(flow, one)
    flow = next
    done.push(...effects.map(tell))
  }
  return [flow.step.kind + (flow.confirming ? '?' : ''), ...done]
}

function tell(effect: Effect) {
  if (effect.do === 'inspect' && effect.request.kind === 'modpack') return `inspect ${effect.request.versionId}`
  if (effect.do === 'install') return ['install', ...effect.chosen, ...effect.manual.map(([name]) => name)].join(' ')
  return effect.do === 'report' ? effect.error.message : effect.do
}

const asking = [request(pack('1')), answer(1, [part('a'), part('b')], [byHand('a', false), byHand('b', false), byHand('c', true)])]
const failure = (number: number): FlowEvent => ({ type: 'failed', number, error: { message: 'offline' } })

test.each<[string, FlowEvent[], string[]]>([
  ['nothing to decide', [request(pack('1')), answer(1)], ['installing', 'inspect 1', 'install']],
  ['optional parts', asking, ['optional', 'inspect 1']],
  [
    'only required and chosen files are asked for',
    [...asking, { type: 'chosen', ids: ['a'] }, { type: 'downloaded', manual: [['a.jar', '/a'], ['c.jar', '/c']] }],
    ['installing', 'inspect 1', 'install a a.jar c.jar'],
  ],
  ['no file to ask for', [request(file), answer(1, [part('a')], [byHand('a', false)]), { type: 'chosen', ids: [] }], ['installing', 'inspect', 'install']],
  [
    'flavours',
    [request(packwiz), { type: 'inspected', number: 1, answer: { groups: [{ id: 'g' } as never] } }, { type: 'chosen', ids: ['x'] }],
    ['installing', 'inspect', 'install x'],
  ],
  [
    'Java arguments that nobody has seen',
    [request(packwiz), { type: 'inspected', number: 1, answer: { jvmArgs: ['-Da'], rest: { groups: [] } } }],
    ['jvm args', 'inspect'],
  ],
  ['a failure is shown, not taken for "nothing chosen"', [request(pack('1')), failure(1)], ['failed', 'inspect 1']],
  ['and can be tried again', [request(pack('1')), failure(1), event('retry'), answer(2)], ['installing', 'inspect 1', 'inspect 1', 'install']],
  ['an install that never began', [request(pack('1')), answer(1), event('install ended')], ['choosing', 'inspect 1', 'install']],
])('%s', (_, events, result) => expect(play(events)).toEqual(result))

test.each<[string, FlowEvent[], string[]]>([
  ['Escape without a pack', [event('escape')], ['choosing', 'close']],
  ['Escape during the preflight', [request(pack('1')), event('escape')], ['inspecting?', 'inspect 1']],
  ['a second Escape', [request(pack('1')), event('escape'), event('escape')], ['inspecting', 'inspect 1']],
  ['a press beside the dialog during the preflight', [request(pack('1')), event('backdrop')], ['inspecting', 'inspect 1']],
  ['Escape at a question', [...asking, event('escape')], ['choosing', 'inspect 1']],
  ['a press beside the dialog at a question', [...asking, event('backdrop')], ['optional?', 'inspect 1']],
  ['confirmed', [request(pack('1')), event('close'), event('cancel')], ['choosing', 'inspect 1', 'cancel preflight', 'close']],
  ['an install goes on without the dialog', [request(pack('1')), answer(1), event('close')], ['installing', 'inspect 1', 'install', 'close']],
  [
    'nothing is installed while the user is asked whether to stop',
    [request(pack('1')), event('escape'), answer(1)],
    ['installing?', 'inspect 1'],
  ],
  ['but then', [request(pack('1')), event('escape'), answer(1), event('keep')], ['installing', 'inspect 1', 'install']],
  ['or not', [request(pack('1')), event('escape'), answer(1), event('cancel')], ['choosing', 'inspect 1', 'close']],
])('leaving: %s', (_, events, result) => expect(play(events)).toEqual(result))

test.each<[string, FlowEvent[], string[]]>([
  ['after a step back', [request(pack('1')), event('back'), answer(1)], ['choosing', 'inspect 1', 'cancel preflight']],
  ['after another tab', [request(pack('1')), { type: 'tab', tab: 'custom' }, failure(1)], ['choosing', 'inspect 1', 'cancel preflight']],
  [
    'the next preflight waits for the end of a cancelled one',
    [request(pack('1')), event('back'), request(pack('2')), { type: 'progress', progress: { stage: 'download', current: 1, total: 2 } }],
    ['inspecting', 'inspect 1', 'cancel preflight'],
  ],
  [
    'and gets its own answer',
    [request(pack('1')), event('back'), request(pack('2')), failure(1), answer(3)],
    ['installing', 'inspect 1', 'cancel preflight', 'inspect 2', 'install'],
  ],
  ['a file does not wait', [request(pack('1')), event('back'), request(file), answer(3)], ['installing', 'inspect 1', 'cancel preflight', 'inspect', 'install']],
  ['a drop during a preflight', [request(pack('1')), dropped], ['inspecting', 'inspect 1']],
  ['a second click', [request(pack('1')), request(pack('2'))], ['inspecting', 'inspect 1']],
  [
    'a file that is recognised after the dialog moved on',
    [dropped, event('back'), { type: 'recognized', number: 1, tab: 'packwiz', request: packwiz }],
    ['choosing', 'recognize'],
  ],
  ['a file that is no pack', [dropped, { type: 'unrecognized', number: 1, error: { message: 'not a valid zip' } }], ['choosing', 'recognize', 'not a valid zip']],
])('late: %s', (_, events, result) => expect(play(events)).toEqual(result))

test('a recognised file shows its tab, and reports of an older preflight are not taken for the newer one', () => {
  const run = (events: FlowEvent[]) => events.reduce((flow, one) => advance(flow, one)[0], startFlow('custom'))
  const progress: FlowEvent = { type: 'progress', progress: { stage: 'download', current: 5, total: 9 } }
  expect(run([dropped, { type: 'recognized', number: 1, tab: 'packwiz', request: packwiz }])).toMatchObject({ tab: 'packwiz', step: { kind: 'inspecting' } })
  expect(run([request(pack('1')), progress]).step).toMatchObject({ progress: { current: 5 } })
  expect(run([request(pack('1')), event('back'), request(pack('2')), progress]).step).toMatchObject({ progress: null })
})
