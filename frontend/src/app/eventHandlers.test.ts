import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { instance, settings } from '../../dev/fixtures'
import { deferred, stubNative } from '../../dev/stubNative'
import type { ExitInfo, Instance, ModpackStatus, PackDone } from '../native/records'
import { useAccounts } from '../state/accounts'
import { patchInstance, selectInstance, useInstances } from '../state/instances'
import { cancelOperation, installPack, launchInstance, stopGame, useOperations } from '../state/operations'
import { workOnPack } from '../state/packs'
import { useSettings } from '../state/settings'
import { useToasts } from '../state/toasts'
import { holdErrors, openInstanceSettings, showError, showView, useUi } from '../state/ui'
import { showWork } from '../state/work'
import { listenToNative } from './eventHandlers'
import { loadShared } from './startup'

let native: ReturnType<typeof stubNative>

const ui = useUi.getState
const operations = useOperations.getState
const openDialogs = () => ui().dialogs.map(dialog => dialog.name)
const exit = (info: Partial<ExitInfo>) =>
  native.emit('launch://exited', {
    instance_id: 'a',
    code: 0,
    error: null,
    needs_relogin: false,
    cancelled: false,
    ...info,
  })

beforeEach(async () => {
  useAccounts.setState(useAccounts.getInitialState())
  useOperations.setState(useOperations.getInitialState())
  useToasts.setState(useToasts.getInitialState())
  useUi.setState(useUi.getInitialState())
  native = stubNative({
    get_instances: () => [instance({ id: 'a', name: 'A' }), instance({ id: 'b', name: 'B' })],
    get_settings: () => ({ ...settings, selected_instance: 'a' }),
    get_accounts: () => ({ accounts: [], selected: null }),
    get_running: () => [],
    unreadable_instances: () => [],
    set_active_instance: () => null,
    update_instance: () => null,
    launch: () => null,
    stop: () => null,
    start_microsoft_login: () => null,
    delete_instance: () => null,
  })
  listenToNative()
  await loadShared()
})

test('an instance that cannot be read is named, the others show', async () => {
  native.answers.unreadable_instances = () => ['instances/broken/instance.json: trailing characters']
  await loadShared()
  expect(useUi.getState().error?.message).toContain('instances/broken')
  expect(useInstances.getState().instances).toHaveLength(2)
})

test('a start that may not read several files names each of them', async () => {
  const refused = (path: string) => () => Promise.reject({ message: `i/o error on ${path}: Permission denied`, code: 'no-access' })
  Object.assign(native.answers, { get_accounts: refused('accounts.json'), get_settings: refused('settings.json'), default_settings: () => settings })
  await loadShared()
  const { message, code } = useUi.getState().error!
  expect(message.split('\n')).toEqual(['settings.json', 'accounts.json'].map(file => expect.stringContaining(file)))
  expect(code).toBe('no-access')
})

test('a launch from the click to the end', async () => {
  patchInstance('b', { max_memory_mb: 2048 })
  patchInstance('b', { max_memory_mb: 8192 })
  await launchInstance('b')
  expect(native.calls('update_instance').at(-1)!.changes.max_memory_mb).toBe(8192) // saved before the launch reads it
  expect(native.calls('launch')).toEqual([{ instanceId: 'b', quickPlay: null }])
  expect(useInstances.getState().selectedId).toBe('b')
  expect([...operations().working]).toEqual(['b'])

  await launchInstance('b') // a second click
  expect(native.calls('launch')).toHaveLength(1)

  native.emit('launch://started', 'b')
  expect([...operations().working, ...operations().running]).toEqual(['b'])
  exit({ instance_id: 'b' })
  expect(operations().running.size).toBe(0)
  expect(openDialogs()).toEqual([])
})

function beginToType() {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  onTestFinished(() => field.remove())
}

test.each([
  { end: 'a crash', started: true, info: { code: 1 }, log: true },
  { end: 'a crash without the log', quiet: true, started: true, info: { code: 1 }, log: false, toast: 'A ended with an error (exit code 1).' },
  { end: 'a crash with a reason', started: true, info: { code: null, error: 'lost' }, log: true, error: 'lost' },
  { end: 'an ordinary end', started: true, info: { code: 0 }, log: false },
  { end: 'a stop by the user', started: true, stopped: true, info: { code: 1 }, log: false },
  { end: 'a launch that failed', started: false, info: { code: null, error: 'no Java' }, log: false, error: 'no Java' },
  { end: 'a cancelled launch', started: false, info: { code: null, cancelled: true }, log: false },
  { end: 'a crash of another instance', id: 'b', started: true, info: { code: 1, error: 'lost' }, log: false, toast: 'B: lost' },
  { end: 'a crash in another view', turn: () => showView('servers'), started: true, info: { code: 1 }, log: false, toast: 'A ended with an error (exit code 1).' },
  { end: 'a crash while the player types', turn: beginToType, started: true, info: { code: 1 }, log: false, toast: 'A ended with an error (exit code 1).' },
])('$end: does the log open, and what does the page say', ({ id = 'a', turn, quiet, started, stopped, info, log, error, toast }) => {
  if (quiet) useSettings.setState({ settings: { ...settings, console_on_crash: false } })
  turn?.()
  if (started) native.emit('launch://started', id)
  if (stopped) stopGame(id)
  exit({ instance_id: id, ...info })
  expect(openDialogs()).toEqual(log ? ['log:a'] : [])
  expect(ui().error?.message).toBe(error)
  expect(useToasts.getState().toasts.map(toast => toast.message)).toEqual(toast ? [toast] : [])
})

test('a page that is loaded during a launch follows it', async () => {
  const late = deferred<typeof settings>()
  native.answers.get_running = () => ['a', 'b']
  native.answers.get_settings = () => late.promise
  const loaded = loadShared()
  await vi.waitFor(() => expect([...operations().running]).toEqual(['a', 'b']))
  native.emit('launch://progress', { instance_id: 'a', stage: 'downloading', message: '', current: 1, total: 4 })
  exit({ instance_id: 'b' })
  late.resolve(settings)
  await loaded
  expect(operations()).toMatchObject({ working: new Set(['a']), running: new Set() })
})

test('start-up data that cannot be read is told and leaves the rest usable', async () => {
  const broken = (what: string) => () => {
    throw `${what}.json is damaged`
  }
  Object.assign(native.answers, { get_settings: broken('settings'), get_accounts: broken('accounts'), default_settings: () => settings })
  await loadShared()
  expect(ui().error?.message).toBe('settings.json is damaged\naccounts.json is damaged')
  expect(useSettings.getState().settings).toEqual(settings)
  expect(useInstances.getState().instances).toHaveLength(2)
})

test('an expired session signs in again in place of an error', () => {
  exit({ code: null, error: 'expired', needs_relogin: true })
  expect(ui().error).toBeNull()
  expect(useAccounts.getState().signIn).toEqual({ status: 'starting' })
  expect(useToasts.getState().toasts).toHaveLength(1)
})

test('the pack state of an instance never shows under another', async () => {
  const late = deferred<Partial<ModpackStatus>>()
  native.answers.modpack_status = ({ instanceId }) => (instanceId === 'a' ? late.promise : { name: 'of b' })
  selectInstance('a')
  selectInstance('b')
  await vi.waitFor(() => expect(useInstances.getState().modStatus?.name).toBe('of b'))
  late.resolve({ name: 'of a' })
  await late.promise
  expect(useInstances.getState().modStatus?.name).toBe('of b')
})

test('a pack that was updated at the launch shows its new version during the game', async () => {
  native.answers.modpack_status = () => ({ installed_version: '2' })
  useInstances.setState({ modStatus: { installed_version: '1' } as ModpackStatus })
  native.emit('launch://started', 'a')
  await vi.waitFor(() => expect(useInstances.getState().modStatus?.installed_version).toBe('2'))
})

test('after work on a pack nothing is offered that was done', () => {
  useInstances.setState({ modStatus: { installed_version: null } as ModpackStatus })
  native.emit('modpack://done', { instance_id: 'a', error: null, cancelled: false })
  expect(useInstances.getState().modStatus).toBeNull()
})

test('an error does not follow the player to another instance', () => {
  for (const [view, turn] of [['play', selectInstance], ['instance-settings', openInstanceSettings]] as const) {
    turn('a')
    showView(view)
    showError('no Java')
    turn('a')
    expect(ui().error?.message).toBe('no Java')
    turn('b')
    expect(ui().error).toBeNull()
  }
  const close = holdErrors('a dialog')
  showError('no disk')
  selectInstance('a')
  expect(ui().error?.message, 'it is about the dialog').toBe('no disk')
  close()
})

const done = (info: Partial<PackDone>) =>
  native.emit('pack://done', { instance_id: '__install__', instance: null, error: null, cancelled: false, ...info })
const report = (instance_id: string) => ({ instance_id, stage: 'downloading', message: '', current: 1, total: 4 }) as const
const b = instance({ id: 'b', name: 'B' })

test.each([
  { what: 'install', first: () => installPack(async () => native.emit('pack://started', b)), again: () => installPack(refuse) },
  { what: 'work on a pack', first: () => workOnPack('b', 'repair_modpack'), again: () => workOnPack('b', 'sync_modpack') },
])('$what goes on, and can be cancelled, when another one is refused', async ({ first, again }) => {
  Object.assign(native.answers, { repair_modpack: () => null, sync_modpack: refuse, cancel_op: () => null })
  await first()
  native.emit('modpack://progress', report('b'))
  await expect(again()).rejects.toBe('busy')
  expect(operations()).toMatchObject({ maintaining: new Set(['b']), progress: { b: report('b') } })
  await cancelOperation('b')
  expect(native.calls('cancel_op')).toEqual([{ instanceId: 'b' }])
})
const refuse = () => Promise.reject('busy')

test('the message of an export stays when a second one is refused', async () => {
  const first = deferred<string>()
  const answer = showWork('export:a', 'Exporting A', () => first.promise)
  await expect(showWork('export:a', 'Exporting A', refuse)).rejects.toBe('busy')
  expect(useToasts.getState().toasts).toMatchObject([{ key: 'export:a' }])
  first.resolve('/a.zip')
  expect([await answer, useToasts.getState().toasts]).toEqual(['/a.zip', []])
})

test('what a pack lacked is no longer told when the player tries again', async () => {
  native.answers.sync_modpack = () => null
  native.emit('modpack://done', { instance_id: 'a', error: 'no such file', cancelled: false })
  expect(ui().error?.message).toBe('no such file')
  await workOnPack('a', 'sync_modpack')
  expect(ui().error).toBeNull()
})

test('what is refused for itself leaves no trace', async () => {
  native.answers.sync_modpack = refuse
  await expect(workOnPack('b', 'sync_modpack')).rejects.toBe('busy')
  await expect(installPack(refuse)).rejects.toBe('busy')
  expect(operations()).toMatchObject({ maintaining: new Set(), installs: [] })
})

test('an install that was begun before the page was loaded shows, and ends', async () => {
  native.emit('pack://progress', report('b'))
  expect(operations()).toMatchObject({ maintaining: new Set(['b']), progress: { b: report('b') } })
  done({ instance_id: 'b', cancelled: true })
  expect(operations()).toMatchObject({ progress: {}, maintaining: new Set(), installs: [] })
  await vi.waitFor(() => expect(native.calls('get_instances').length).toBeGreaterThan(1))
  expect(native.calls('delete_instance')).toEqual([]) // it may have stayed for the player's sake
})

test.each([
  { what: 'made', left: [b] },
  { what: 'given up', left: [] },
])('an install that has ended before its instance shows was $what', async ({ left }) => {
  const list = deferred<Instance[]>()
  native.answers.get_instances = () => list.promise
  native.answers.modpack_status = () => ({ failed: [] })
  const made = installPack(async () => {
    native.emit('pack://started', b)
    done({ instance_id: 'b', instance: left[0] ?? null, cancelled: left.length === 0 })
  })
  list.resolve(left)
  expect(await made).toBe(left[0]?.id ?? null)
})

test('who has turned to something else stays there when an install ends, and its notice leads to the instance', async () => {
  native.answers.modpack_status = () => ({ failed: [] })
  native.emit('pack://started', b)
  showView('servers')
  done({ instance_id: 'b', instance: b })
  const notices = useToasts.getState
  await vi.waitFor(() => expect(notices().toasts.map(toast => toast.message)).toEqual(['Installed B']))
  expect([ui().view, useInstances.getState().selectedId]).toEqual(['servers', 'a'])
  notices().toasts[0]!.onOpen!()
  expect([ui().view, useInstances.getState().selectedId]).toEqual(['play', 'b'])
})

test.each([
  { wanted: 'b', featured: true, selected: 'b' },
  { wanted: 'gone', featured: true, selected: 'b' },
  { wanted: 'b', featured: false, selected: 'a' },
])('at start $wanted was selected, featured packs shown: $featured', async ({ wanted, featured, selected }) => {
  native.answers.get_instances = () => [instance({ id: 'a', name: 'A' }), instance({ id: 'b', name: 'B', featured: true })]
  native.answers.get_settings = () => ({ ...settings, selected_instance: wanted, show_featured: featured })
  await loadShared()
  expect(useInstances.getState().selectedId).toBe(selected)
})

test.each([
  { failed: [], toast: 'Modpack is up to date' },
  { failed: ['mods/a.jar', 'mods/b.jar'], toast: 'A: 2 files could not be downloaded.' },
])('after work on a pack that left out $failed.length files', async ({ failed, toast }) => {
  native.answers.modpack_status = () => ({ failed })
  showView('instances')
  native.emit('modpack://done', { instance_id: 'a', error: null, cancelled: false })
  await vi.waitFor(() => expect(useToasts.getState().toasts.map(one => one.message)).toEqual([toast]))
})

test.each([
  { what: 'the first installation', toast: 'Installed A' },
  { what: 'a sync of what is shared from here', share: {} as never, toast: 'Modpack is up to date' },
  { what: 'work on an instance that is not selected', id: 'b', toast: 'B: Modpack is up to date' },
])('$what is told as such', async ({ id = 'a', share = null, toast }) => {
  native.answers.modpack_status = () => ({ failed: [], installed_version: '1' })
  useInstances.setState(({ instances }) => ({
    instances: instances.map(one => ({ ...one, share })),
    modStatus: { installed_version: null } as ModpackStatus,
  }))
  native.emit('modpack://done', { instance_id: id, error: null, cancelled: false })
  await vi.waitFor(() => expect(useToasts.getState().toasts.map(one => one.message)).toEqual([toast]))
})

test.each([
  { what: 'an update', fail: () => native.emit('modpack://done', { instance_id: 'b', error: 'refused', cancelled: false }), leads: true },
  { what: 'a first installation that can go on', fail: () => done({ instance_id: 'b', error: 'refused' }), leads: true },
  { what: 'one that left nothing', fail: () => done({ error: 'refused' }), leads: false },
])('the notice of $what that has stopped leads to what it lacks: $leads', async ({ fail, leads }) => {
  native.answers.modpack_status = () => null
  showView('instance-settings')
  fail()
  await vi.waitFor(() => expect(useToasts.getState().toasts).toHaveLength(1))
  useToasts.getState().toasts[0]!.onOpen?.()
  expect([ui().view, useInstances.getState().selectedId]).toEqual(leads ? ['play', 'b'] : ['instance-settings', 'a'])
})

test('a cancelled install gives the player back the instance that was selected', async () => {
  const kept = [instance({ id: 'a', name: 'A' }), instance({ id: 'c', name: 'C' })]
  useInstances.setState({ instances: kept, selectedId: 'c' })
  native.answers.get_instances = () => [...kept, instance({ id: 'b', name: 'B' })]
  selectInstance((await installPack(async () => native.emit('pack://started', b)))!)
  await vi.waitFor(() => expect(useInstances.getState().selectedId).toBe('b'))
  native.answers.get_instances = () => kept
  done({ instance_id: 'b', cancelled: true })
  await vi.waitFor(() => expect(useInstances.getState().selectedId).toBe('c'))
})

test('a pack file that was given to a start opens', async () => {
  native.answers.resolve_packwiz_share = () => ({ pack_url: 'u' })
  for (const file of ['/Our Home.mrpack', '/Team.PACKWIZ']) native.emit('packwiz://open', file)
  await vi.waitFor(() => expect(openDialogs()).toEqual(['pack-file:/Our Home.mrpack', 'shared-pack:u']))
})

test('a link that somebody shared is shown, never run', async () => {
  native.answers.resolve_packwiz_share = () => ({ pack_url: 'u' })
  native.emit('cli://command', 'VORNICK://install?pack_url=u; delete a')
  await vi.waitFor(() => expect(openDialogs()).toEqual(['shared-pack:u']))
  expect(native.calls('resolve_packwiz_share')).toEqual([{ input: 'VORNICK://install?pack_url=u; delete a' }])
})
