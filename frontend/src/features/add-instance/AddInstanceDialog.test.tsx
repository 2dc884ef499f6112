import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, enter, lastError, press, showPage } from '../../../dev/testPage'
import type { BlockedFile, Instance, OptionalComponent, PackBranch, PackwizShare, Preflight, SearchHit } from '../../native/records'
import { useToasts } from '../../state/toasts'
import { AddInstanceDialog, type AddInstanceDialogProps } from './AddInstanceDialog'

const actions = { onCreated: vi.fn(), onInstall: vi.fn(), onClose: vi.fn() }
beforeEach(() => {
  vi.resetAllMocks()
  actions.onInstall.mockResolvedValue(undefined)
})

const part = (id: string, preset: boolean) => ({ id, name: `Part ${id}`, default: preset, side: 'both' }) as OptionalComponent
const byHand = (id: string, required: boolean) => ({ id, required, filename: `${id}.jar`, name: id, url: '', sha1: null }) as BlockedFile

/** Finds what the present test has put there. */
let native: ReturnType<typeof stubNative>

function open(props: Partial<AddInstanceDialogProps> = {}) {
  const hit = { project_id: 'p1', title: 'Depths', source: 'curseforge', description: '', author: 'me', downloads: 5, categories: [] as string[] }
  native = stubNative({
    search_modpacks: () => [hit as SearchHit],
    modpack_filter_options: () => ({ categories: [], licenses: [], gameVersions: [], loaders: [], sorts: [] }),
    modpack_versions: () => [{ version_id: 'v2', version_number: '2', game_versions: [], loaders: [] }],
    content_detail: () => ({ body: '**Dig.**', url: null }),
    preflight_modpack: () => ({ optional: [part('a', true), part('b', false)], blocked: [byHand('a', false), byHand('c', true)] }),
    scan_manual_mods: ({ wanted }) => wanted.map(({ filename }) => [filename, `/downloads/${filename}`]),
    scan_importable: () => [{ source: 'prism', key: 'old', name: 'Old World', minecraft: '1.20.1', loader: 'fabric' }],
    cancel_op: () => null,
  })
  return showPage(
    <AddInstanceDialog
      installing={false}
      onImportFailed={() => {}}
      onOpenShare={() => {}}
      featured={{ packs: [], enabled: true, onOpen: () => {} }}
      downloadFolders={['/downloads']}
      onDownloadFoldersChange={() => {}}
      {...actions}
      {...props}
    />,
  )
}

/** However busy the machine is. */
const eventually = <T,>(attempt: () => T) => vi.waitFor(attempt, 20_000)
const shows = (text: string) => eventually(() => expect(document.body.textContent).toContain(text))

test('a modpack from the list to its install, with a chosen part and files by hand', async () => {
  await open({ startTab: 'curseforge' })
  await eventually(() => press('Depths'))
  await shows('Dig.') // without any instance
  await press('Install latest')
  await shows('1 of 2 selected')
  await press('Install with 1 extra')
  await eventually(() => expect(actions.onInstall).toHaveBeenCalled()) // both files lie there already
  expect(actions.onInstall).toHaveBeenCalledExactlyOnceWith(
    { kind: 'modpack', source: 'curseforge', projectId: 'p1', versionId: 'v2', name: 'Depths' },
    ['a'],
    [['a.jar', '/downloads/a.jar'], ['c.jar', '/downloads/c.jar']],
  )
})

test('a long import from another launcher can be cancelled', async () => {
  await open({ startTab: 'import' })
  const answer = deferred<Instance[]>()
  native.answers.import_external = () => answer.promise
  await eventually(() => press('Select all'))
  await press('Import 1 selected')
  const [notice] = useToasts.getState().toasts
  notice!.onCancel!()
  expect(native.calls('cancel_op')).toEqual([{ instanceId: '__import__' }])
  await act(async () => answer.reject('cancelled'))
  expect(lastError()).toBeUndefined()
  expect(useToasts.getState().toasts).toEqual([])
})

test('a failed preflight says why, and a step back finds the pack again', async () => {
  await open({ startTab: 'curseforge' })
  native.answers.preflight_modpack = () => Promise.reject('the server is down')
  await eventually(() => press('Depths'))
  await eventually(() => press('Install latest'))
  await shows('the server is down')
  expect(actions.onInstall).not.toHaveBeenCalled()
  await press('Back')
  expect(control('Install latest').closest('[inert]')).toBeNull()
})

test('closing during a preflight asks, and cancels it', async () => {
  await open({ startTab: 'curseforge' })
  native.answers.preflight_modpack = () => deferred<Preflight>().promise
  await eventually(() => press('Depths'))
  await eventually(() => press('Install latest'))
  await act(async () => native.emit('pack://preflight', { stage: 'download', current: 1, total: 4 }))
  await shows('25%')
  await press('Close')
  expect(actions.onClose).not.toHaveBeenCalled()
  await press('Cancel')
  expect(native.calls('cancel_op')).toEqual([{ instanceId: '__preflight__' }])
  await eventually(() => expect(actions.onClose).toHaveBeenCalled())
})

test('a dropped packwiz pack is read where it lies, with the flavours that it says it has', async () => {
  const file = Object.assign(new File([], 'Town.ZIP'), { path: '/home/me/Town.ZIP' })
  const answers = { kind: 'packwiz', source: null, unsup: true }
  await open()
  Object.assign(native.answers, {
    detect_pack_file: () => answers,
    extract_packwiz_pack: () => 'file:///data/pack.toml',
    inspect_packwiz_flavors: () => [],
    inspect_packwiz_jvm_args: () => ['-Da', '-Db'],
    create_packwiz_instance: () => ({ id: 'town' }) as Instance,
  })
  const drop = Object.assign(new Event('drop', { bubbles: true }), { dataTransfer: { files: [new File([], 'note.txt'), file], types: ['Files'] } })
  await act(async () => void document.querySelector('[role=dialog] [role=radiogroup]')!.closest('[role=dialog]')!.querySelector('.grow')!.dispatchEvent(drop))
  await shows('-Da -Db')
  await press('Use them')
  await eventually(() => expect(actions.onCreated).toHaveBeenCalledWith({ id: 'town' }))
  expect(native.calls('detect_pack_file')).toEqual([{ path: '/home/me/Town.ZIP' }])
  expect(native.calls('create_packwiz_instance')).toMatchObject([{ url: 'file:///data/pack.toml', unsup: true, publicKey: null, flavors: [], meta: { jvmArgs: ['-Da', '-Db'] } }])
})

test('a repository needs a branch; a file can be named where the search fails', async () => {
  await open({ startTab: 'packwiz' })
  const add = () => (control('Add packwiz instance') as HTMLButtonElement).disabled
  native.answers.list_packwiz_branches = () => [{ name: 'beta', pack_url: 'b' }, { name: 'main', pack_url: 'm' }]
  await enter('pack.toml URL or GitHub repo', ' https://github.com/me/pack ')
  expect(add()).toBe(true)
  await press('Find branches')
  expect(add()).toBe(false)
  expect(document.querySelector('[role=combobox]')?.textContent).toBe('main')

  native.answers.list_packwiz_branches = () => Promise.reject('rate limit')
  await enter('pack.toml URL or GitHub repo', 'https://github.com/me/pack/blob/main/pack.toml')
  expect(add()).toBe(true)
  await press('Find branches')
  expect(lastError()).toBe('rate limit')
  expect(add()).toBe(false)
})

test('branches that come late are not those of the address typed meanwhile', async () => {
  await open({ startTab: 'packwiz' })
  const late = deferred<PackBranch[]>()
  native.answers.list_packwiz_branches = () => late.promise
  await enter('pack.toml URL or GitHub repo', 'https://github.com/me/first')
  await press('Find branches')
  await enter('pack.toml URL or GitHub repo', 'https://github.com/me/second')
  await act(async () => late.resolve([{ name: 'main', pack_url: 'first' }]))
  expect(document.querySelector('[role=combobox]')).toBeNull()
  expect((control('Add packwiz instance') as HTMLButtonElement).disabled).toBe(true)
})

test.each([
  ['Use them', ['-Da']],
  ['Go on without', []],
])("a link's Java arguments are asked for by themselves: %s", async (answer, jvmArgs) => {
  await open({ share: { pack_url: 'https://packs.example.org/pack.toml', unsup: true, signing_key: 'k', jvm_args: ['-Da'], shared_by: 'Ann' } as PackwizShare })
  Object.assign(native.answers, { inspect_packwiz_flavors: () => [], create_packwiz_instance: () => ({ id: 'x' }) as Instance })
  await press('Install')
  await shows('Java arguments can do anything')
  expect(native.calls('create_packwiz_instance')).toEqual([])
  await press(answer)
  expect(native.calls('create_packwiz_instance')).toMatchObject([{ meta: { jvmArgs, sharedBy: 'Ann' } }])
})

test('a shared pack is installed as it was shared', async () => {
  const share = { pack_url: 'https://packs.example.org/pack.toml', name: null, unsup: false, signing_key: 'k', shared_by: 'Ann', max_memory_mb: 4096 }
  await open({ share: share as PackwizShare })
  native.answers.inspect_packwiz = () => []
  native.answers.inspect_packwiz_jvm_args = () => []
  native.answers.create_packwiz_instance = () => ({ id: 'x' })
  await shows('packs.example.org')
  await press('Install')
  expect(native.calls('create_packwiz_instance')).toMatchObject([
    { url: share.pack_url, name: '', optional: null, publicKey: null, meta: { sharedBy: 'Ann', maxMemoryMb: 4096 } },
  ])
})
