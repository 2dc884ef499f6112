import { act } from 'react'
import { expect, test } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { stubNative } from '../../../dev/stubNative'
import { control, enter, press, showPage } from '../../../dev/testPage'
import type { ExportConfig, PackShare, PublishResult } from '../../native/records'
import { receiveInstances, useInstances } from '../../state/instances'
import { useToasts } from '../../state/toasts'
import { useUi } from '../../state/ui'
import { ShareManager } from './ShareManager'

const params = { author: null, description: null, min_memory_mb: null, max_memory_mb: null, jvm_args: [], news_url: null, playercount_url: null, news: null }
const share = (fields: Partial<PackShare> = {}) =>
  ({ provider: 'github', config_id: 'c1', created_at: '', last_published: 'now', incomplete: false, params, published_params: params, ...fields }) as PackShare

const Page = () => <ShareManager instance={useInstances(state => state.instances[0]!)} inUse={false} onSync={() => {}} onClose={() => {}} />

const mod = { path: 'mods/a.jar', name: 'a', filename: 'a.jar', category: 'mods', side: 'both', source: 'modrinth', project_id: 'p', version_id: 'v', enabled: true, part: 'included' }
const usual = { mods: [mod.path], files: [], known_mods: [mod.path], optional: {}, flavor_groups: [], flavor_assignments: {} }

const nothing: PublishResult = { needs_confirm: false, embedded: [], personal: [], new_key: false, newer: false, share: null, left_out: [], cancelled: false }

let opened = 0

type Answer = () => Partial<PublishResult>

const open = (shared: PackShare | null, ...publish: Answer[]) => openWith([], shared, ...publish)

/** Opens the dialog for an instance of its own. `publish` makes the answers of one publication after another. */
async function openWith(stored: ExportConfig[], shared: PackShare | null, ...publish: Answer[]) {
  const id = `shared-${++opened}`
  const found = instance({ id, name: 'Castle', share: shared })
  let configs = stored
  const native = stubNative({
    forge_token_present: () => true,
    forge_remembered: () => true,
    export_tree: ({ configId }) => ({ mods: [mod], files: [], selection: configs.find(config => config.id === configId)?.selection ?? usual }),
    export_selection: ({ selection }) => selection,
    list_mods: () => [],
    list_export_configs: () => configs,
    save_export_config: ({ config }) => {
      const saved = { ...config, id: config.id || `c${configs.length + 1}` }
      configs = [...configs.filter(one => one.id !== saved.id), saved]
      return saved
    },
    publish_pack: () => ({ ...nothing, ...publish.shift()!() }),
    get_instances: () => [found],
    share_diff: () => [],
    share_link: () => 'vornick://install?pack_url=x',
    share_pending_changes: () => false,
    share_repo_info: () => Promise.reject('offline'),
    set_share_params: () => null,
    cancel_op: () => null,
  })
  receiveInstances([found])
  const show = await showPage(<Page />)
  return { ...native, show, configs: () => configs }
}

const toasts = () => useToasts.getState().toasts.map(toast => toast.message)

test('files are uploaded only after the player has seen their names', async () => {
  const confirm = () => ({ needs_confirm: true, embedded: ['mods/own.jar'], personal: ['saves/Home'] })
  const { calls, configs } = await open(null, confirm, confirm, () => ({}))
  await press('Share now')
  for (const name of ['mods/own.jar', 'saves/Home']) expect(document.body.textContent).toContain(name)
  await press('Cancel')
  expect(calls('publish_pack')).toHaveLength(1)

  await press('Share now')
  await press('Publish anyway')
  expect(calls('publish_pack').map(({ confirmEmbedded, configId }) => [confirmEmbedded, configId])).toEqual([
    [false, 'share'],
    [false, 'share'],
    [true, 'share'],
  ])
  expect(configs()).toHaveLength(1) // whatever the number of attempts
})

test('what takes something from friends is published only when the player wants that; each question is asked once', async () => {
  const ask = (question: Partial<PublishResult>) => () => ({ needs_confirm: true, ...question })
  const { calls } = await open(share(), ask({ embedded: ['own.jar'] }), ask({ newer: true }), ask({ new_key: true }), () => ({}))
  await press('Publish update')
  for (const title of ['Some mods will be uploaded publicly', 'The shared copy has newer changes', 'Friends would stop getting updates']) {
    expect(document.body.textContent).toContain(title)
    await press('Publish anyway')
  }
  expect(calls('publish_pack').at(-1)).toMatchObject({ confirmEmbedded: true, replaceNewer: true, replaceKey: true })
  expect(calls('publish_pack')).toHaveLength(4)
})

test("a first publication starts from the usual choice, whatever setup came with somebody else's pack", async () => {
  const selection = { mods: [], files: ['logs'], known_mods: [mod.path], optional: {}, flavor_groups: [], flavor_assignments: {} }
  const theirs = { id: 'export-1', name: 'Castle (shared)', format: 'packwiz', selection, unsup: true, sign: true, sign_format: '' } as unknown as ExportConfig
  const { calls } = await openWith([theirs], null, () => ({}))
  await press('Share now')
  expect(calls('save_export_config')).toMatchObject([{ config: { id: 'share', selection: { mods: [mod.path], files: [] }, sign: false } }])
})

test('a choice is kept even if the dialog closes at once', async () => {
  const { show, configs, calls } = await open(share())
  await press('Select none')
  expect(configs()).toEqual([])
  await show(<></>)
  expect(calls('export_selection')).toMatchObject([{ ticked: [], unticked: ['mods/a.jar', 'mods/a.jar'] }])
  expect(configs()).toMatchObject([{ id: 'c1' }])
})

test('looking at the changes saves nothing, and an edit keeps what is on another computer only', async () => {
  const selection = { mods: ['mods/a.jar', 'mods/far.jar'], files: ['config/far.toml'], known_mods: ['mods/a.jar', 'mods/far.jar'], optional: {}, flavor_groups: [], flavor_assignments: {} }
  const stored = { id: 'c1', format: 'packwiz', selection, unsup: false, sign: false, sign_format: '' } as unknown as ExportConfig
  const { calls } = await openWith([stored], share(), () => ({}))
  await press('Changes')
  await press('Publish update')
  expect(calls('share_diff')).toHaveLength(1)
  expect(calls('save_export_config')).toEqual([])
  await press('Content')
  await press('Flavors')
  await press('Enable flavors (unsup)')
  await press('Changes')
  expect(calls('save_export_config')[0]!.config).toMatchObject({ id: 'c1', selection, unsup: true })
})

test('a refused token leads back to where a new one is entered', async () => {
  const refuse = () => {
    throw { message: 'GitHub 401: Bad credentials', code: 'unauthorized' }
  }
  await open(share(), refuse)
  await press('Publish update')
  expect(control('GitHub access token')).toBeTruthy()
  expect(useUi.getState().error?.message).toContain('has expired')
})

test('a publication that was cancelled is not told as a success', async () => {
  let finish = (_: PublishResult) => {}
  const { calls, answers } = await open(share())
  answers.publish_pack = () => new Promise<PublishResult>(done => (finish = done))
  await press('Publish update')
  await press('Cancel')
  await act(async () => finish({ ...nothing, cancelled: true }))
  expect(toasts()).toContain('Publishing cancelled')
  expect(calls('cancel_op')).toEqual([{ instanceId: expect.stringMatching(/^publish:shared-/) }])
})

test('pack settings: an emptied field means none, and news that are written here lose their address', async () => {
  const { calls } = await open(share({ params: { ...params, author: 'Ann', news_url: 'https://example.org/news.json' } }))
  await press('Details')
  await enter('Author', ' ')
  await enter('JVM arguments', ' -Da \n\n-Db')
  await press('Write it here')
  await enter('Headline', 'Hello')
  await press('Save settings')
  const saved = { author: null, jvm_args: ['-Da', '-Db'], news_url: null, news: { title: 'Hello', body: '' } }
  expect(calls('set_share_params')[0]!.params).toMatchObject(saved)
})
