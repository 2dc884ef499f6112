import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { instance, settings } from '../../../dev/fixtures'
import { stubNative } from '../../../dev/stubNative'
import { control, enter, press, showPage } from '../../../dev/testPage'
import type { Instance, ModpackStatus } from '../../native/records'
import { missingFiles } from './packState'
import { PlayView } from './PlayView'
import type { PlayViewProps } from './props'
import { playTime } from './playTime'

test.each([
  [59, false, null],
  [3900, false, '1h 5m'],
  [3599, false, '59m'],
  [0, true, '0.0h'],
  [9000, true, '2.5h'],
])('%i s of play time, in hours: %s', (seconds, inHours, text) => expect(playTime(seconds, inHours)).toBe(text))

beforeEach(() => vi.clearAllMocks())

const actions = {
  onPlay: vi.fn(),
  onStop: vi.fn(),
  onCancel: vi.fn(),
  onSignIn: vi.fn(),
  onSaveInstance: vi.fn(),
  onOpenSettings: vi.fn(),
  onShare: vi.fn(),
  onUpdatePack: vi.fn(),
  onRetryPack: vi.fn(),
  onGoOnWithout: vi.fn(),
}

function open(stored: Partial<Instance>, props: Partial<PlayViewProps> = {}) {
  stubNative({ list_servers: () => [{ name: 'Harbour', ip: 'play.example.org' }] })
  return showPlay(stored, props)
}

const showPlay = (stored: Partial<Instance>, props: Partial<PlayViewProps> = {}) => showPage(playView(stored, props))

const playView = (stored: Partial<Instance>, props: Partial<PlayViewProps> = {}) => (
  <PlayView
    instance={instance({ id: 'a', name: 'Castle', ...stored })}
    settings={settings}
    busy={false}
    running={false}
    stopping={false}
    progress={null}
    packStatus={null}
    canPlay
    sharePending={false}
    overrideAccount={null}
    {...actions}
    {...props}
  />
)

test.each<[string, string, Partial<Instance>, Partial<Instance>]>([
  ['Maximum memory (-Xmx)', '2048', { min_memory_mb: 4096 }, { max_memory_mb: 2048, min_memory_mb: 2048 }],
  ['Maximum memory (-Xmx)', '', { max_memory_mb: 9000 }, { max_memory_mb: settings.default_max_memory_mb }],
  ['Minimum memory (-Xms)', '9000', { max_memory_mb: 2048 }, { min_memory_mb: 2048 }],
  ['Tags', 'A, b,,a ', {}, { tags: ['A', 'b', 'a'] }],
  ['Pre-launch command', '  ', { pre_launch_command: 'old' }, { pre_launch_command: null }],
])('quick setting %s: %j', async (field, text, stored, saved) => {
  await open({ ...stored, pinned_settings: ['gone', 'max_memory', 'tags', 'pre_launch_command'] })
  await enter(field, text)
  expect(actions.onSaveInstance).toHaveBeenLastCalledWith(saved)
})

test('news and player count can be switched off where a pack is featured', async () => {
  const pinned_settings = ['show_news', 'show_playercount']
  await open({ pinned_settings, featured: false })
  expect(document.querySelector('[role=switch]')).toBeNull()
  await open({ pinned_settings, featured: true, show_news: true, show_playercount: false })
  await press('Show news')
  expect(actions.onSaveInstance).toHaveBeenLastCalledWith({ show_news: false })
  await press('Show player count')
  expect(actions.onSaveInstance).toHaveBeenLastCalledWith({ show_playercount: true })
})

test('a setting is pinned after those that are there', async () => {
  await open({ pinned_settings: ['notes'] })
  await press('Customize')
  await press('Java')
  expect(actions.onSaveInstance).toHaveBeenLastCalledWith({ pinned_settings: ['notes', 'java'] })
})

test('where no picture can be loaded, the built-in ones show', async () => {
  const gone = 'https://example.org/gone.png'
  await open({ icon: gone, banner: gone, logo: gone })
  stubNative({ cached_image: ({ value }) => (value === gone ? '/cache/copy.png' : null) })
  const fail = () => act(async () => document.querySelectorAll('img').forEach(image => image.dispatchEvent(new Event('error'))))
  await fail()
  const sources = [...document.querySelectorAll('img')].map(image => image.src)
  expect(sources).toHaveLength(3)
  for (const source of sources) expect(source).toContain('copy.png')
  await fail()
  expect(document.querySelector('img')).toBeNull()
  expect(document.querySelectorAll('.scene, .scene-glyph')).toHaveLength(2)
})

test('the big button joins where the instance wants to go', async () => {
  const auto_join = { kind: 'server', ip: 'play.example.org' } as const
  await open({ auto_join })
  expect(document.body.textContent).toContain('Server: Harbour')
  await press('Play & Join')
  expect(actions.onPlay).toHaveBeenCalledWith(auto_join)
})

test.each([
  ['Installing modpack', {}],
  ['Updating modpack', { share: {} as never }], // its files were there before the pack
])('%s', async (text, stored) => {
  const packStatus = status({ installed_version: null })
  await open(stored, { busy: true, packStatus, progress: { instance_id: 'a', stage: 'syncing_modpack', message: '', current: 0, total: 0 } })
  expect(document.querySelector('[role=status]')?.textContent).toBe(text)
})

test('work on a pack moves none of the buttons that were there', async () => {
  const buttons = () => [...control('Sign in to play').parentElement!.querySelectorAll('button')].map(one => one.title)
  const show = await open({}, { canPlay: false })
  const before = buttons()
  await show(playView({}, { canPlay: false, busy: true }))
  expect(buttons().slice(0, before.length)).toEqual(before)
})

test('a launch can be cancelled, a running game stopped', async () => {
  await open({}, { busy: true })
  await press('Preparing…')
  expect(actions.onPlay).not.toHaveBeenCalled()
  await press('Cancel download')
  expect(actions.onCancel).toHaveBeenCalled()
  const show = await open({}, { running: true })
  await press('Game running')
  expect(actions.onStop).not.toHaveBeenCalled() // perhaps the last of many clicks on PLAY
  await press('Stop game')
  expect(actions.onStop).toHaveBeenCalledTimes(1)
  await show(playView({}))
  await press('PLAY')
  await show(playView({}, { running: true }))
  expect(control('Game running')).toBeDefined() // and no stop, until it is pointed at again
  await open({}, { running: true, stopping: true })
  await press('Stopping…')
  expect(actions.onStop).toHaveBeenCalledTimes(1)
  await act(async () => control('End at once').dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 })))
  expect(actions.onStop).toHaveBeenCalledTimes(1) // it may have been meant for what was there before
  await press('End at once')
  expect(actions.onStop).toHaveBeenCalledTimes(2)
})

test("the pack's server and news show where they are wanted", async () => {
  const feeds = { playercount_url: 'play.example.org', news_url: 'https://example.org/news.json' }
  const group = { online: true, players_online: 12, players_max: 100 }
  const native = stubNative({
    get_playercount: () => ({ main: group, queue: { ...group, players_online: 3 }, timestamp: null }),
    get_news: () => Promise.reject('gone'),
  })
  const open = (stored: Partial<Instance>, id: string) => showPlay({ ...feeds, id, ...stored })
  await open({ show_playercount: true, playercount_url: ' ', show_news: false }, 'none')
  expect(document.body.textContent).not.toMatch(/Latest news|ServerOnline/)
  await open({ show_playercount: true, show_news: true }, 'feeds')
  expect(document.body.textContent).toContain('12/100 online3 in queue')
  expect(document.body.textContent).toContain('News unavailable right now.')
  await press('Refresh')
  expect(native.calls('get_news').length + native.calls('get_playercount').length).toBe(3)
})

const status = (fields: Partial<ModpackStatus>) => ({ complete: true, failed: [], failures: [], latest_version: '', ...fields }) as unknown as ModpackStatus
test.each<[string, Partial<Instance>, Partial<ModpackStatus>]>([
  ['INSTALL', {}, { installed_version: null }],
  ['INSTALL', { pack: { kind: 'none' } }, { installed_version: null }], // it came as a file
  ['PLAY', { pack: { kind: 'none' } }, { installed_version: null, playable: true }],
  ['UPDATE', {}, { installed_version: '1', update_available: true }],
  ['PLAY', { modpack_locked: false }, { installed_version: '1', update_available: true }],
  ['PLAY', {}, { installed_version: '1', latest_version: '1', update_available: true }], // some files are missing
  ['PLAY', { share: {} as never }, { installed_version: '1', update_available: true }],
])('the big button of a pack says %s', async (text, stored, known) => {
  await open({ pack: { kind: 'packwiz', url: '', unsup: false }, ...stored }, { packStatus: status(known) })
  await press(text)
  expect(actions.onPlay).toHaveBeenCalled()
})

test("a provider's newer version is offered, not forced, and none for an older game", async () => {
  const games = { '1.0.9': '1.20.1', '1.1.0': '1.21.1', '1.0.0': '1.21.1' }
  const versions = Object.entries(games).map(([name, game]) => ({ version_id: `id-${name}`, version_number: name, game_versions: [game], loaders: [] }))
  stubNative({ modpack_versions: () => versions, minecraft_versions: () => [], list_mods: () => [] })
  const packStatus = status({ installed_version: 'id-1.0.0', latest_version: 'id-1.0.0' })
  await showPlay({ pack: { kind: 'modrinth', project_id: 'p', version_id: 'id-1.0.0' } }, { packStatus })
  expect(document.body.textContent).toContain('Modpack update available - 1.1.0')
  await press('Update')
  expect(actions.onUpdatePack).toHaveBeenCalledWith('id-1.1.0')
})

test('what is missing of a pack that came as a file can be tried again', async () => {
  await open({ pack: { kind: 'none' } }, { packStatus: status({ complete: false, failed: ['mods/a.jar'] }) })
  await press('Try again')
  expect(actions.onRetryPack).toHaveBeenCalled()
  expect(document.body.textContent).not.toContain('Go on without them') // they already are
})

test('the player may go on without the files that stopped an update', async () => {
  const failures = ['a', 'b'].map(name => ({ path: `mods/${name}.jar`, reason: `GET https://files.example/${name}.jar -> 403 Forbidden` }))
  const show = await open({}, { packStatus: status({ stopped: { version: '2', failures, can_go_on: false } }) })
  expect(document.body.textContent).toContain('403 Forbidden: a.jar, b.jar')
  expect(document.body.textContent).not.toContain('Go on without them') // the servers may only be down
  const stopped = status({ stopped: { version: '2', failures, can_go_on: true } })
  await show(playView({}, { packStatus: stopped, running: true })) // with the last version
  expect(document.body.textContent).toContain('403 Forbidden: a.jar, b.jar')
  expect(document.body.textContent).not.toMatch(/Try again|Go on without them/)
  await show(playView({}, { packStatus: stopped }))
  await press('Go on without them')
  expect(actions.onGoOnWithout).toHaveBeenCalled()
  // An unlocked pack gets no next version, nor does it wait for one.
  const packStatus = status({ installed_version: '1', latest_version: '2', update_available: true, failures, stopped: { version: '2', failures, can_go_on: true } })
  await show(playView({ pack: { kind: 'packwiz', url: '', unsup: false }, modpack_locked: false }, { packStatus }))
  expect(document.body.textContent).toContain("2 files couldn't be downloaded.")
  expect(document.body.textContent).not.toMatch(/Try again|Go on without them/)
})

test('files that are missing are told with their reasons', () => {
  const failures = [
    { path: 'mods/a.jar', reason: 'gone' },
    { path: 'b.zip', reason: 'too slow' },
    { path: 'mods/c.jar', reason: 'gone' },
  ]
  expect(missingFiles({ failures, failed: [], stopped: null }, key => key)).toEqual([
    { reason: 'gone', names: 'a.jar, c.jar', count: 2 },
    { reason: 'too slow', names: 'b.zip', count: 1 },
  ])
})
