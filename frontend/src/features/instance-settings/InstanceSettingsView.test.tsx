import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { accounts, instance, settings } from '../../../dev/fixtures'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, enter, lastError, press, showPage } from '../../../dev/testPage'
import type { ContentVersion, ExportConfig, Instance } from '../../native/records'
import { patchInstance, receiveInstances, useInstances } from '../../state/instances'
import { InstanceSettingsView } from './InstanceSettingsView'

const onUpdate = vi.fn()
const now = () => useInstances.getState().instances[0]!

const Page = () => (
  <InstanceSettingsView
    instance={useInstances(state => state.instances[0]!)}
    settings={settings}
    accounts={accounts}
    inUse={false}
    modpack={{ status: null, busy: false, progress: null, onCheckUpdates: async () => {}, onUpdate }}
    onBack={() => {}}
    onShare={() => {}}
    onExport={() => {}}
    onSaveInstance={fields => patchInstance(now().id, fields)}
    onDelete={() => Promise.reject('the game is running')}
  />
)

const packwiz = { kind: 'packwiz', url: 'https://example.org/pack.toml', unsup: true } as const
let opened = 0
let versions: ContentVersion[] = []
let configs: ExportConfig[] = []

async function open(stored: Partial<Instance> = {}) {
  const native = stubNative({
    update_instance: () => null,
    modpack_versions: () => versions,
    list_worlds: () => [],
    list_export_configs: () => configs,
    disconnect_share: () => null,
    get_instances: () => [{ ...now(), share: null }],
    list_servers: () => [{ name: '', ip: 'play.example.org' }],
    minecraft_versions: () => [{ id: '1.21.1', kind: 'release' }],
    supported_loaders: () => ['vanilla', 'fabric'],
    loader_versions: () => [{ version: '0.16.9', stable: true }],
  })
  receiveInstances([instance({ id: `a${++opened}`, name: 'Castle', ...stored })])
  await showPage(<Page />)
  return native
}

test.each<[string, string, Partial<Instance>]>([
  ['Name', '  ', { name: 'Castle' }],
  ['Name', ' Keep ', { name: 'Keep' }],
  ['Arguments', ' -Da=1\n\t-Db  ', { extra_jvm_args: ['-Da=1', '-Db'] }],
  ['Height', '900', { resolution: [1280, 900] }],
  ['Notes', ' \n ', { notes: null }],
])('%s: %j', async (field, text, saved) => {
  await open({ notes: 'old' })
  await enter(field, text)
  expect(now()).toMatchObject(saved)
})

test('switching an override off forgets it', async () => {
  await open({ max_memory_mb: 8192, min_memory_mb: 8192, java_policy: 'custom', java_path: '/opt/java' })
  await press('Override launcher default')
  expect(now()).toMatchObject({ max_memory_mb: null, min_memory_mb: null })
  await press('Override launcher default')
  expect(now()).toMatchObject({ max_memory_mb: 4096, min_memory_mb: 512 })

  await enter('Java executable path', '/usr/bin/java')
  expect(now()).toMatchObject({ java_policy: 'custom', java_path: '/usr/bin/java' })
  await press('Java')
  await press('Auto-download')
  expect(now()).toMatchObject({ java_policy: 'auto', java_path: null })
})

test('tags are kept whether or not Enter follows them, and while Backspace is held down', async () => {
  await open({ tags: ['coop', 'hard'] })
  await enter('Add tag…', 'Quests ')
  expect(now().tags).toEqual(['coop', 'hard', 'quests'])
  const backspace = (repeat: boolean) =>
    act(async () => control('Add tag…').dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace', repeat, bubbles: true })))
  await backspace(true)
  expect(now().tags).toHaveLength(3)
  await backspace(false)
  expect(now().tags).toEqual(['coop', 'hard'])
})

test('a choice that is gone is told', async () => {
  await open({ account_override: 'gone', auto_join: { kind: 'world', folder: 'gone' } })
  const warnings = [...document.querySelectorAll('[role=alert]')].map(one => one.textContent).sort()
  expect(warnings).toEqual([
    'The chosen account no longer exists. Pick another, or this instance falls back to your selected account.',
    'The chosen world or server no longer exists. Pick another.',
  ])
  await press('Join on play')
  await press('Server: play.example.org')
  expect(now().auto_join).toEqual({ kind: 'server', ip: 'play.example.org' })
})

test('a new version is applied as one change', async () => {
  await open()
  expect((control('Apply changes') as HTMLButtonElement).disabled).toBe(true)
  await press('Vanilla')
  expect(now().loader).toBe('fabric')
  await press('Apply changes')
  expect(now()).toMatchObject({ loader: 'vanilla', minecraft_version: '1.21.1', loader_version: { channel: 'stable' } })
})

test('the version shown follows the pack to another one', async () => {
  await open({ pack: packwiz, modpack_locked: false })
  await act(async () => receiveInstances([{ ...now(), minecraft_version: '1.21.4', loader: 'vanilla' }]))
  expect((control('Apply changes') as HTMLButtonElement).disabled).toBe(true)
  expect(control('Minecraft version').textContent).toContain('1.21.4')
})

test('deleting asks first and says why it failed', async () => {
  await open()
  await press('Delete instance')
  expect(lastError()).toBeUndefined()
  await press('Confirm delete')
  expect(lastError()).toBe('the game is running')
  control('Delete instance')
})

test('a deleted setup for exports is gone at once, before another click can hit the next one', async () => {
  configs = ['Friends', 'Server'].map(name => ({ id: name, name, format: 'packwiz', selection: { mods: [], files: [] } }) as never)
  const { answers } = await open()
  answers.delete_export_config = () => deferred().promise
  await press('Delete')
  expect(document.body.textContent).not.toContain('Friends')
  expect(document.body.textContent).toContain('Server')
})

test('deleting the setup of a share disconnects it', async () => {
  configs = [{ id: 'c', name: 'For friends', format: 'packwiz', selection: { mods: [], files: [] } } as never]
  await open({ share: { provider: 'gitlab', config_id: 'c' } as never, modpack_locked: false })
  await press('Delete')
  const [answer] = document.querySelectorAll<HTMLElement>('[role=dialog] footer .text-danger')
  await act(async () => answer!.click())
  expect(now().share).toBeNull()
  expect(document.body.textContent).not.toContain('Disconnect')
})

test.each<[string, Partial<Instance>, string[], string[]]>([
  ['a locked pack', { pack: packwiz }, ['Unlock the modpack to switch branches.', 'Change flavors', 'Repair modpack'], ['Switch branch']],
  ['an unlocked pack', { pack: packwiz, modpack_locked: false }, ['Switch branch', 'Lock modpack'], ['fixed for featured']],
  ['a featured pack', { pack: packwiz, featured: true }, ['fixed for featured packs', 'Check for updates'], ['Switch branch']],
  ['a pack that is shared from here', { pack: packwiz, share: { provider: 'gitlab' } as never }, ['Shared pack you host'], ['Lock modpack', 'Change flavors']],
  ['a pack of a file', { pack: { kind: 'modrinth', project_id: null, version_id: 'v1' } }, ['Lock modpack'], ['Verify', 'Check for updates', 'View on']],
  ['no pack', {}, [], ['Lock modpack']],
])('what can be done with %s', async (_, stored, offered, missing) => {
  await open(stored)
  for (const text of offered) expect(document.body.textContent).toContain(text)
  for (const text of missing) expect(document.body.textContent).not.toContain(text)
})

test('another version of a modpack is chosen from its list, except for the present one', async () => {
  const version = (version_id: string) => ({ version_id, version_number: `no. ${version_id}`, game_versions: [], loaders: [] })
  versions = [version('v2'), version('v1')]
  await open({ pack: { kind: 'modrinth', project_id: 'p', version_id: 'v1' } })
  await press('Change / update version')
  expect(document.body.textContent).toContain('no. v1Installed')
  await press('Switch')
  expect(onUpdate).toHaveBeenCalledExactlyOnceWith('v2')
  await press('Verify & repair')
  expect(onUpdate).toHaveBeenLastCalledWith(null)
})
