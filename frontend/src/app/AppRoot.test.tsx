import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { instance, settings } from '../../dev/fixtures'
import { deferred, stubNative } from '../../dev/stubNative'
import { control, enter, OpenDialogs, press, showPage } from '../../dev/testPage'
import { leave, setProgress, useOperations } from '../state/operations'
import { receiveInstances, showSelected, useInstances } from '../state/instances'
import { receiveSettings, useSettings } from '../state/settings'
import { workOnPack } from '../state/packs'
import { dismissToast, useToasts } from '../state/toasts'
import { closeDialog, showView, useUi } from '../state/ui'
import { openAccounts, openLog } from './dialogs'
import { listenToNative } from './eventHandlers'
import { openAbout } from './launcherDialogs'
import { TextField } from '../ui/fields'
import { AppRoot } from './AppRoot'

beforeEach(() => {
  for (const store of [useInstances, useOperations, useSettings, useToasts, useUi])
    (store as typeof useUi).setState((store as typeof useUi).getInitialState(), true)
})

test('who clicks before the instances are there gets the view, and nothing moves under the pointer', async () => {
  stubNative({ window_is_maximized: () => false, cache_images: () => ({}) })
  await showPage(<AppRoot />)
  const before = [...document.querySelectorAll('nav > *')].length
  await press('Screenshots')
  await act(async () => {
    receiveInstances([instance({ id: 'a', name: 'Castle' })])
    receiveSettings(settings)
    showSelected('a')
  })
  expect(useUi.getState().view).toBe('screenshots')
  expect(document.querySelectorAll('nav > *')).toHaveLength(before)
})

test('Escape closes a dialog that is still loading, and nothing else', async () => {
  stubNative({ window_is_maximized: () => false, cache_images: () => ({}) })
  await showPage(<AppRoot />)
  await act(async () => showView('play'))
  act(() => openAbout()) // its code is read now
  act(() => void dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })))
  expect(useUi.getState()).toMatchObject({ view: 'play', dialogs: [] })
})

test('the notice of work on a pack goes when that was refused', async () => {
  const answer = deferred<null>()
  stubNative({ window_is_maximized: () => false, cache_images: () => ({}), repair_modpack: () => answer.promise })
  receiveInstances([instance({ id: 'a', name: 'Castle' })])
  await showPage(<AppRoot />)
  await act(async () => showView('settings'))
  const refused = expect(workOnPack('a', 'repair_modpack')).rejects.toThrow('its game runs')
  await vi.waitFor(() => expect(useToasts.getState().toasts).toMatchObject([{ kind: 'progress', message: 'Castle' }]))
  await act(async () => answer.reject(new Error('its game runs')))
  await refused
  expect(useToasts.getState().toasts).toEqual([])
})

test('the notice of work on a pack stays closed until that has ended', async () => {
  stubNative({ window_is_maximized: () => false, cache_images: () => ({}), repair_modpack: () => null })
  receiveInstances([instance({ id: 'a', name: 'Castle' })])
  await showPage(<AppRoot />)
  await act(async () => showView('settings'))
  const notices = () => useToasts.getState().toasts
  for (const time of ['the first', 'the second']) {
    await act(async () => workOnPack('a', 'repair_modpack'))
    expect(notices(), time).toHaveLength(1)
    await act(async () => dismissToast(notices()[0]!.id))
    await act(async () => setProgress('a', { instance_id: 'a', stage: 'downloading', message: '', current: 1, total: 4 }))
    await act(async () => showSelected('a'))
    for (const view of ['play', 'settings'] as const) await act(async () => showView(view)) // the first tells it by itself
    expect(notices()).toEqual([])
    await act(async () => leave('maintaining', 'a'))
  }
})

test('a dialog stays usable whatever changes below it', async () => {
  stubNative({ window_is_maximized: () => false, cache_images: () => ({}) })
  await showPage(<AppRoot />)
  await act(async () => openAccounts())
  await vi.waitFor(() => control('Sign in with Microsoft'), 10_000) // its code has to be read
  await act(async () => receiveSettings({ ...settings, theme: 'ambrel-light' }))
  expect(control('Sign in with Microsoft').closest('[inert]')).toBeNull()
  expect(control('Settings').closest('[inert]')).not.toBeNull()
})

test('each of the running games can be stopped', async () => {
  const native = stubNative({ window_is_maximized: () => false, cache_images: () => ({}), stop: () => null })
  receiveSettings(settings)
  receiveInstances([instance({ id: 'a', name: 'Castle' }), instance({ id: 'b', name: 'Skyblock' })])
  showSelected('a')
  useOperations.setState({ running: new Set(['a', 'b']) })
  await showPage(<AppRoot />)
  await press('Stop Skyblock')
  expect(native.calls('stop')).toEqual([{ instanceId: 'b' }])
  await press('Stop Skyblock')
  expect(native.calls('stop')).toHaveLength(1) // it has time to save
  await press('End Skyblock at once: what it has not saved yet is lost')
  await act(async () => leave('running', 'a'))
  expect(control('End now').closest('section')?.textContent).toContain('Skyblock')
  await press('End now')
  expect(native.calls('stop')).toHaveLength(3)
})

test('a search in the log goes on when the game crashes', async () => {
  stubNative({ tail_log: () => ({ content: '', offset: 0, reset: false }) })
  await showPage(<OpenDialogs />)
  useOperations.setState({ running: new Set(['a']) })
  await act(async () => openLog('a'))
  await act(() => vi.dynamicImportSettled()) // its code comes when it is first wanted
  await enter('Search logs…', 'world')
  await act(async () => leave('running', 'a'))
  await act(async () => openLog('a'))
  expect((control('Search logs…') as HTMLInputElement).value).toBe('world')
})

test('the notice of a crash leads to the log of the last game, be it the next one', async () => {
  const native = stubNative({ tail_log: () => ({ content: '', offset: 0, reset: false }) })
  listenToNative()
  await showPage(<OpenDialogs />)
  const open = () => act(async () => useToasts.getState().toasts[0]!.onOpen!())
  const shown = () => document.querySelector('[role=dialog]')!.textContent
  await act(async () => {
    native.emit('launch://started', 'a')
    native.emit('launch://exited', { instance_id: 'a', code: 1, error: null, needs_relogin: false, cancelled: false })
    native.emit('launch://exited', { instance_id: 'a', code: null, error: null, needs_relogin: false, cancelled: true }) // no game
  })
  await open()
  await act(() => vi.dynamicImportSettled())
  expect(shown()).toContain('Crashed (exit code 1)')
  await act(async () => native.emit('launch://started', 'a'))
  await open()
  expect(shown()).toContain('Live logs')
  expect(shown()).not.toContain('Crashed')
})

test('what is being typed is saved before the view or the instance changes, and whoever types goes on', async () => {
  stubNative({ set_active_instance: () => null })
  const save = vi.fn()
  await showPage(<TextField value="" aria-label="Notes" onCommit={save} />)
  const field = control('Notes') as HTMLInputElement
  for (const [text, change] of [['to do', () => showView('servers')], ['to do: rails', () => showSelected('b')]] as const) {
    await act(async () => {
      field.focus()
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    })
    await act(async () => change())
    expect(save).toHaveBeenLastCalledWith(text)
    expect(document.activeElement).toBe(field)
  }
})

test('a pack is played and completed with what its player has to choose or download', async () => {
  const flavoured = { kind: 'packwiz', url: 'https://packs.example/pack.toml', unsup: true } as const
  const curseforge = { kind: 'curseforge', project_id: '1', file_id: '2' } as const
  stubNative({
    window_is_maximized: () => false,
    cache_images: () => ({}),
    set_active_instance: () => null,
    modpack_versions: () => [],
    inspect_packwiz_flavors: () => new Promise(() => {}),
    modpack_status: () => ({ installed_version: '2', latest_version: '2', failed: ['mods/a.jar'], failures: [] }),
  })
  receiveSettings(settings)
  receiveInstances([
    instance({ id: 'a', name: 'Castle', pack: flavoured, unsup_flavors: null }),
    instance({ id: 'b', name: 'Valley', pack: curseforge }),
  ])
  showSelected('b')
  await showPage(<AppRoot />)
  await act(async () => showView('play'))
  await press('Try again')
  expect(useUi.getState().dialogs.map(({ name }) => name)).toEqual(['update-pack'])
  closeDialog('update-pack')

  await act(async () => showView('instances'))
  await act(() => vi.dynamicImportSettled())
  await act(async () => void document.querySelector('[data-stop=a]')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true })))
  await act(async () => document.querySelector<HTMLElement>('[role=menuitem]')!.click())
  expect(useUi.getState().dialogs.map(({ name }) => name)).toEqual(['flavors'])
})

test.each([
  ['Try again', 'sync_modpack', {}],
  ['Try again', 'repair_modpack', { stopped: { force: true } }],
  ['Try again', 'reinstall_modpack', { stopped: { force: true, replace_players: true } }],
  ['Go on without them', 'sync_modpack', { stopped: { force: true } }],
  ['Try again', 'sync_from_shared', { shared_copy: true }],
  ['Go on without them', 'sync_from_shared', { shared_copy: true }],
] as const)('"%s" goes on with what has stopped: %s', async (button, command, { stopped = {}, shared_copy = false }: { stopped?: object; shared_copy?: boolean }) => {
  const goOn = vi.fn(() => null)
  const failures = [{ path: 'mods/a.jar', reason: '403 Forbidden' }]
  stubNative({
    window_is_maximized: () => false,
    cache_images: () => ({}),
    set_active_instance: () => null,
    modpack_status: () => ({ failed: [], failures: [], stopped: { version: '1', failures, can_go_on: true, ...stopped }, shared_copy }),
    [command]: goOn,
  })
  receiveSettings(settings)
  const pack = shared_copy ? ({ kind: 'none' } as const) : ({ kind: 'packwiz', url: 'https://packs.example/pack.toml', unsup: false } as const)
  receiveInstances([instance({ id: 'a', name: 'Castle', pack })])
  showSelected('a')
  await showPage(<AppRoot />)
  await act(async () => showView('play'))
  await press(button)
  expect(goOn).toHaveBeenCalledWith({ instanceId: 'a', ...(button === 'Try again' ? {} : { goOn: true }) })
})
