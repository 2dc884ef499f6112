import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { instance, settings } from '../../dev/fixtures'
import { deferred, stubNative } from '../../dev/stubNative'
import { control, enter, press, showPage } from '../../dev/testPage'
import type { FlavorGroup, Instance } from '../native/records'
import { downloadByHand } from '../parts/manual-downloads/downloadByHand'
import { useAccounts } from '../state/accounts'
import { useInstances } from '../state/instances'
import { useOperations } from '../state/operations'
import { useUi } from '../state/ui'
import { ErrorBanner } from '../ui/ErrorBanner'
import { DialogHost } from './dialogs'
import { listenToNative } from './eventHandlers'
import { openAddInstance, openPackFile, openShare, playInstance } from './packDialogs'
import { loadShared } from './startup'

let native: ReturnType<typeof stubNative>
const ui = useUi.getState
const eventually = (attempt: () => unknown) =>
  vi.waitFor(async () => {
    await act(async () => {})
    await attempt()
  }, 20_000)
const shows = (text: string) => eventually(() => expect(document.body.textContent).toContain(text))

const View = () => <ErrorBanner place={useUi(ui => ui.view)} />

beforeEach(async () => {
  for (const store of [useAccounts, useOperations, useUi]) (store as typeof useUi).setState((store as typeof useUi).getInitialState(), true)
  const pack = { kind: 'packwiz', url: 'https://packs.example/pack.toml', unsup: true } as const
  native = stubNative({
    get_instances: () => [instance({ id: 'a', name: 'A' }), instance({ id: 'b', name: 'B', pack, unsup_flavors: null })],
    get_settings: () => ({ ...settings, selected_instance: 'a', manual_download_folders: ['/d'] }),
    get_accounts: () => ({ accounts: [], selected: null }),
    get_running: () => [],
    unreadable_instances: () => [],
    set_active_instance: () => null,
    featured_packs: () => [],
    detect_pack_file: () => ({ kind: 'pack', source: 'modrinth', unsup: false }),
    preflight_modpack_file: () => ({ optional: [], blocked: [] }),
    install_modpack_file: () => null,
    supported_loaders: () => [],
    minecraft_versions: () => [],
  })
  listenToNative()
  await loadShared()
  await showPage(
    <>
      <View />
      <DialogHost />
    </>,
  )
})

const dropPack = (name: string) => act(async () => openAddInstance({ file: { name, path: `/${name}` } }))
const installCalls = (count: number) => eventually(() => expect(native.calls('install_modpack_file')).toHaveLength(count))
const begin = (id: string) => act(async () => native.emit('pack://started', instance({ id, name: id })))

test('who waits for an installation is led to its instance; who does something else is not', async () => {
  await dropPack('First.mrpack')
  await installCalls(1)
  await begin('b')
  await eventually(() => expect([useInstances.getState().selectedId, ui().view, ui().dialogs]).toEqual(['b', 'play', []]))
  await act(async () => native.emit('pack://done', { instance_id: 'b', instance: null, error: null, cancelled: true }))

  await dropPack('Second.mrpack')
  await installCalls(2)
  await press('Close')
  await eventually(() => expect(ui().dialogs).toEqual([]))
  await act(async () => openAddInstance())
  await eventually(() => enter('Name', 'My own'))
  await begin('a')
  await act(async () => new Promise(done => setTimeout(done, 20)))
  expect(useInstances.getState().selectedId).toBe('b')
  expect((control('Name') as HTMLInputElement).value).toBe('My own')

  native.answers.resolve_packwiz_share = () => ({ pack_url: 'https://packs.example/pack.toml', name: 'From Ann' })
  await act(async () => openShare('vornick://install?pack_url=x'))
  await shows('From Ann')
  await press('Cancel')
  await eventually(() => expect(ui().dialogs).toHaveLength(1))
  expect((control('Name') as HTMLInputElement).value).toBe('My own')
})

test('a pack that is refused says why, and can be tried again', async () => {
  native.answers.install_modpack_file = () => Promise.reject({ message: 'another modpack is being installed', code: 'installing' })
  await dropPack('Late.mrpack')
  await shows('Another modpack is being installed.')
  native.answers.install_modpack_file = () => null
  await press('Try again')
  await installCalls(2)
})

test('a shared pack whose dialog was closed is installed all the same, or says why not', async () => {
  const answers = [deferred<Instance>(), deferred<Instance>()]
  const begun = answers.values()
  Object.assign(native.answers, {
    resolve_packwiz_share: () => ({ pack_url: 'https://packs.example/pack.toml', name: 'From Ann' }),
    inspect_packwiz: () => [],
    inspect_packwiz_jvm_args: () => [],
    create_packwiz_instance: () => begun.next().value!.promise,
    sync_modpack: () => null,
  })
  for (const count of [1, 2]) {
    await act(async () => openShare('vornick://install?pack_url=x'))
    await shows('From Ann')
    await press('Install')
    await eventually(() => expect(native.calls('create_packwiz_instance')).toHaveLength(count))
    await press('Close')
    await eventually(() => expect(ui().dialogs).toEqual([]))
  }
  await act(async () => answers[0]!.resolve(useInstances.getState().instances[1]!))
  await eventually(() => expect(native.calls('sync_modpack')).toEqual([{ instanceId: 'b' }]))
  expect(useInstances.getState().selectedId).toBe('a')
  await act(async () => answers[1]!.reject('the disk is full'))
  await eventually(() => expect(document.querySelector('[role=alert]')?.textContent).toContain('the disk is full'))
})

test("another link leaves a shared pack's dialog open, and the same one leaves what was chosen there", async () => {
  native.answers.resolve_packwiz_share = ({ input }) => ({ pack_url: `https://packs.example/${input}`, name: `From ${input}` })
  const opened = []
  for (const input of ['Ann', 'Ben', 'Ben']) {
    await act(async () => openShare(input))
    await shows(`From ${input}`)
    opened.push(ui().dialogs.map(({ id }) => id))
  }
  expect(opened.map(({ length }) => length)).toEqual([1, 2, 2])
  expect(opened[2]).toEqual(opened[1])
})

test('a pack file that starts were given is installed once "Install" is pressed, and leaves what was typed below', async () => {
  await act(async () => openAddInstance())
  await eventually(() => enter('Name', 'My own'))
  for (let starts = 0; starts < 2; ++starts) await act(async () => openPackFile('/packs/Our Home.mrpack'))
  await shows('Our Home.mrpack')
  expect(ui().dialogs).toHaveLength(2)
  expect(native.calls('detect_pack_file')).toEqual([])
  await press('Install')
  await installCalls(1)
  await begin('b')
  await eventually(() => expect(ui().dialogs).toHaveLength(1))
  expect((control('Name') as HTMLInputElement).value).toBe('My own')
})

const group: FlavorGroup = { id: 'g', name: 'Map', description: null, side: 'both', choices: [{ id: 'big', name: 'Big', description: null, default: true }] }

test('PLAY says why the flavours cannot be read, and asks anew at the next press', async () => {
  native.answers.inspect_packwiz_flavors = () => Promise.reject('the server is down')
  await act(async () => playInstance('b', null))
  await eventually(() => expect(document.querySelector('[role=alert]')?.textContent).toContain('the server is down'))
  expect(ui().dialogs).toEqual([])

  const answer = deferred<FlavorGroup[]>()
  native.answers.inspect_packwiz_flavors = () => answer.promise
  await act(async () => playInstance('b', null))
  await act(async () => answer.resolve([group]))
  await shows('Big')
})

test('files of several mods are downloaded one after the other, and who gives up one gets the next', async () => {
  const file = (name: string) => ({ id: name, filename: name, name, url: '', sha1: null, required: true, project_id: name, file_id: '1' })
  native.answers.scan_manual_mods = () => []
  const answers = ['a.jar', 'b.jar', 'c.jar'].map(name => downloadByHand(name, [file(name)]))
  await shows('a.jar')
  native.answers.scan_manual_mods = () => [['a.jar', '']]
  await shows('The a.jar in your folder is another file')
  await press('Close')
  expect(await answers[0]).toBeNull()
  native.answers.scan_manual_mods = ({ wanted }) => wanted.map(({ filename }) => [filename, `/d/${filename}`])
  await eventually(async () => expect(await Promise.all(answers.slice(1))).toEqual([[['b.jar', '/d/b.jar']], [['c.jar', '/d/c.jar']]]))
  expect(ui().dialogs).toEqual([])
})
