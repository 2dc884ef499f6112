import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, lastError, press, showPage } from '../../../dev/testPage'
import type { InstalledMod, ModInfo } from '../../native/records'
import { reloadMods } from '../../state/installedMods'
import { useToasts } from '../../state/toasts'
import { showError } from '../../state/ui'
import '../../ui/doubleClicks'
import { ContentView } from './ContentView'
import type { ContentViewProps } from './InstanceContent'

const mod = (name: string, fields: Partial<InstalledMod> = {}): InstalledMod => ({
  name,
  filename: `${name}.jar`,
  path: `mods/${name}.jar`,
  side: 'client',
  category: 'mods',
  enabled: true,
  managed: false,
  source: 'modrinth',
  project_id: name,
  version_id: '1',
  version: null,
  title: null,
  description: null,
  icon_url: null,
  ...fields,
})
const info = (title: string): ModInfo => ({ title, description: null, icon_url: null, version: '1.0' })

// The test's document has no layout, and rows are drawn where there is room for them.
for (const side of ['offsetHeight', 'clientHeight'])
  Object.defineProperty(HTMLElement.prototype, side, { configurable: true, get: () => 400 })

const view = (id: string, props: Partial<ContentViewProps> = {}) => (
  <ContentView instance={instance({ id, name: id })} busy={false} onSetLocked={async () => {}} onPlay={undefined} {...props} />
)
const rows = () => [...document.querySelectorAll('[role=row] .font-medium.text-fg')].map(row => row.textContent)
const settle = () => act(() => new Promise(done => setTimeout(done, 40)))

test('an answer for another instance never shows', async () => {
  const late = deferred<InstalledMod[]>()
  const lateInfo = deferred<ModInfo>()
  stubNative({
    list_mods: ({ instanceId }) => (instanceId === 'first' ? late.promise : [mod('second')]),
    mod_info: ({ instanceId }) => (instanceId === 'first' ? lateInfo.promise : info('Second')),
  })
  const show = await showPage(view('first'))
  await show(view('second'))
  late.resolve([mod('first')])
  lateInfo.resolve(info('First'))
  await settle()
  expect(rows()).toEqual(['Second'])
})

test('names come without moving the rows, and are known the next time', async () => {
  const native = stubNative({
    list_mods: () => [mod('a'), mod('b')],
    mod_info: ({ projectId }) => info(projectId === 'a' ? 'Zebra' : 'Bee'),
  })
  const show = await showPage(view('names'))
  await settle()
  expect(rows()).toEqual(['Zebra', 'Bee'])
  await show(view('names-elsewhere'))
  await settle()
  expect(rows()).toEqual(['Bee', 'Zebra'])
  expect(native.calls('mod_info')).toHaveLength(2)
})

test('a list that was read during a change is read again', async () => {
  const first = deferred<InstalledMod[]>()
  let stored = [mod('lamp', { project_id: null })]
  const answers = [() => stored, () => first.promise, () => stored, () => stored] // the third: is it still there?
  const native = stubNative({
    list_mods: () => answers.shift()!(),
    set_content_enabled: ({ enabled }) => void (stored = [{ ...stored[0]!, enabled }]),
  })
  const stale = stored
  await showPage(view('changing'))
  await press('Refresh')
  await press('lamp')
  first.resolve(stale)
  await settle()
  expect(control('lamp').ariaChecked ?? control('lamp').getAttribute('aria-checked')).toBe('false')
  expect(native.calls('list_mods')).toHaveLength(4)
})

test('what could not be removed comes back, with the reason', async () => {
  stubNative({
    list_mods: () => [mod('lamp', { project_id: null })],
    remove_content: () => Promise.reject('i/o error'),
  })
  await showPage(view('refused'))
  await press('Remove')
  await settle()
  expect(rows()).toEqual(['lamp'])
  expect(lastError()).toBe('i/o error')
})

test('a double click on a bin removes one mod, and removing several asks first', async () => {
  const native = stubNative({
    list_mods: () => ['a', 'b', 'c', 'd'].map(name => mod(name, { project_id: null })),
    remove_content: () => null,
  })
  await showPage(view('bins'))
  const click = (detail: number) => act(async () => void control('Remove').dispatchEvent(new MouseEvent('click', { bubbles: true, detail })))
  await click(1)
  await click(2)
  expect(rows()).toEqual(['b', 'c', 'd'])

  await act(async () => document.querySelector<HTMLElement>('[data-box]')!.click())
  await press('Select all')
  const remove = document.querySelector<HTMLElement>('[role=toolbar] > button:last-of-type')!
  await act(async () => remove.click())
  expect(rows()).toHaveLength(3)
  await act(async () => document.querySelector<HTMLElement>('[role=dialog] footer button:last-child')!.click())
  await settle()
  expect(rows()).toEqual([])
  expect(native.calls('remove_content').map(({ path }) => path)).toEqual(['a', 'b', 'c', 'd'].map(name => `mods/${name}.jar`))

  await press('Refresh') // the same names are there again
  await settle()
  expect(document.querySelector('[role=toolbar]'), 'none of them is chosen').toBeNull()
  await act(async () => document.querySelector<HTMLElement>('[data-box]')!.click())
  await act(() => new Promise(done => setTimeout(done, 200)))
  expect(document.querySelector('[role=dialog]'), 'what was answered is not asked again').toBeNull()
})

test('a change of version leaves the versions of another mod open, and names its mod when it fails', async () => {
  const installed = deferred<object>()
  const refused = deferred<object>()
  const version = { version_id: '2', version_number: '2.0', game_versions: [], loaders: [] }
  stubNative({
    list_mods: () => ['lamp', 'door'].map(name => mod(name)),
    mod_info: ({ projectId }) => info(projectId),
    content_versions: () => [version],
    install_content_version: ({ projectId }) => (projectId === 'door' ? installed : refused).promise,
  })
  await showPage(view('versions'))
  await settle()
  const open = (row: number) => act(async () => document.querySelectorAll<HTMLElement>('[title="Change version"]')[row]!.click())
  await open(0)
  await press('Install')
  await open(1)
  await act(async () => installed.resolve({ item: { name: 'Door' }, dependencies: [] }))
  await settle()
  expect(document.body.textContent).toContain('2.0')
  await press('Install')
  await act(async () => refused.reject('no such file'))
  expect(useToasts.getState().toasts.at(-1)?.message).toBe('versions: lamp: no such file')
})

test('a failed update is no praise: its reason shows', async () => {
  stubNative({
    list_mods: () => [mod('lamp')],
    mod_info: () => info('Lamp'),
    content_updates: () => ({
      updates: [{ key: 'modrinth:lamp', version: '2', blocked: [] }],
      failed: [{ name: 'Doors', reason: 'modpack error: too many requests', code: '' }],
      unavailable: ['Tables', 'Chairs'],
    }),
    update_selected_content: () => ({ updated: [], failed: ['Lamp', 'Door'].map(name => ({ name, reason: 'modpack error: no route to host', code: 'unreachable' })), unavailable: [] }),
  })
  await showPage(view('updating'))
  await settle()
  await press('Update all')
  await settle()
  expect(document.querySelector('[role=alert]')?.textContent).toContain('Doors: too many requests')
  expect(document.body.textContent).toContain('2 mods have no version for Fabric 1.21.1: Tables, Chairs')
  await press('Update 1')
  await settle()
  expect(lastError()).toContain('\nLamp, Door: The server cannot be reached.')
})

test('what is unticked stays out of an update when the list is read again', async () => {
  const names = ['lamp', 'door']
  const native = stubNative({
    list_mods: () => names.map(name => mod(name)),
    mod_info: ({ projectId }) => info(projectId),
    content_updates: () => ({ updates: names.map(name => ({ key: `modrinth:${name}`, version: '2', blocked: [] })), failed: [], unavailable: [] }),
    update_selected_content: () => ({ updated: ['door'], failed: [], unavailable: [] }),
  })
  await showPage(view('unticked'))
  await settle()
  act(() => showError('This has failed before'))
  await press('Update all')
  await settle()
  await act(async () => document.querySelector<HTMLElement>('[role=dialog] [data-box]')!.click())
  await act(() => reloadMods('unticked'))
  await press('Update 1')
  expect(native.calls('update_selected_content')).toMatchObject([{ keys: ['modrinth:door'] }])
  expect(lastError()).toBeUndefined()
})

test("a locked pack's content offers to unlock it, and the player's own can be changed", async () => {
  stubNative({ list_mods: () => [mod('own', { project_id: null }), mod('packed', { managed: true, project_id: null })] })
  const onSetLocked = vi.fn(async () => {})
  const pack = { kind: 'modrinth', project_id: 'p', version_id: 'v' } as const
  await showPage(view('locked', { instance: instance({ id: 'locked', name: 'Locked', pack }), onSetLocked }))
  expect(document.querySelectorAll('[role=row] [role=switch]')).toHaveLength(1)
  await press('Unlock the modpack to change this')
  await press('Unlock anyway')
  expect(onSetLocked).toHaveBeenCalledWith(false)
})

test('a pack that came as a file can be locked again', async () => {
  stubNative({ list_mods: () => [mod('packed', { managed: true, project_id: null })] })
  const onSetLocked = vi.fn(async () => {})
  const unlocked = instance({ id: 'file', name: 'File', pack: { kind: 'none' }, modpack_locked: false })
  await showPage(view('file', { instance: unlocked, onSetLocked }))
  await press('Unlocked')
  expect(onSetLocked).toHaveBeenCalledWith(true)
})
