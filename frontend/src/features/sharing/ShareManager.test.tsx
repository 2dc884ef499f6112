import { act } from 'react'
import { expect, test } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { PackChoices, setupOf } from '../../../dev/packChoices'
import { deferred, stubNative } from '../../../dev/stubNative'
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

const mod = { path: 'mods/a.jar', name: 'a', filename: 'a.jar', category: 'mods', side: 'both', source: 'modrinth', project_id: 'p', version_id: 'v', enabled: true, part: 'included' as const }

const nothing: PublishResult = { needs_confirm: false, embedded: [], personal: [], new_key: false, newer: false, share: null, left_out: [], cancelled: false, unconfirmed: false }

let opened = 0

type Answer = () => Partial<PublishResult>

const open = (shared: PackShare | null, ...publish: Answer[]) => openWith([], shared, ...publish)

/** Opens the dialog for an instance of its own. `publish` makes the answers of one publication after another. */
async function openWith(stored: ExportConfig[], shared: PackShare | null, ...publish: Answer[]) {
  const id = `shared-${++opened}`
  const found = instance({ id, name: 'Castle', share: shared })
  const choices = new PackChoices([mod], new Map())
  choices.setups = stored
  const native = stubNative({
    forge_token_present: () => true,
    forge_remembered: () => true,
    change_shared_setup: ({ changes }) => choices.changeShared(shared?.config_id ?? 'share', changes),
    list_mods: () => [],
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
  return { ...native, show, setups: () => choices.setups }
}

const toasts = () => useToasts.getState().toasts.map(toast => toast.message)

test('who wants another account is asked for its token', async () => {
  const { answers } = await open(null)
  answers.forge_disconnect = () => void (answers.forge_token_present = () => false)
  await press('Use a different account')
  expect(document.body.textContent).toContain('Connect GitHub to share')
})

test('files are uploaded only after the player has seen their names', async () => {
  const confirm = () => ({ needs_confirm: true, embedded: ['mods/own.jar'], personal: ['saves/Home'] })
  const { calls } = await open(null, confirm, confirm, () => ({}))
  await press('Share now')
  for (const name of ['mods/own.jar', 'saves/Home']) expect(document.body.textContent).toContain(name)
  await press('Cancel')
  expect(calls('publish_pack')).toHaveLength(1)

  await press('Share now')
  await press('Publish anyway')
  expect(calls('publish_pack').map(({ confirmEmbedded, shown }) => [confirmEmbedded, shown])).toEqual([
    [false, [mod.path]],
    [false, [mod.path]],
    [true, [mod.path]],
  ])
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

test('a choice is kept even if the dialog closes at once, and opens with it again', async () => {
  const { show, answers, setups } = await open(share())
  const save = answers.change_shared_setup!
  const saving = deferred<void>()
  answers.change_shared_setup = async args => {
    await saving.promise
    return save(args)
  }
  await press('Select none')
  await show(<></>)
  expect(setups()).toEqual([])
  await show(<Page />)
  expect(document.body.textContent).not.toContain('Select') // the list of before is no longer true
  await act(async () => saving.resolve())
  expect(setups()).toMatchObject([{ id: 'c1', selection: { mods: [], known_mods: [mod.path] } }])
  expect(control('Select all')).toBeTruthy()
})

test('looking at the changes saves nothing, and an edit keeps what is on another computer only', async () => {
  const selection = { ...setupOf().selection, mods: ['mods/a.jar', 'mods/far.jar'], files: ['config/far.toml'], known_mods: ['mods/a.jar', 'mods/far.jar'] }
  const { calls, setups } = await openWith([setupOf({ id: 'c1', selection })], share(), () => ({}))
  const before = setups()
  await press('Changes')
  await press('Publish update')
  expect(calls('share_diff')).toHaveLength(1)
  expect(setups()).toBe(before)
  await press('Content')
  await press('Flavors')
  await press('Enable flavors (unsup)')
  expect(setups()).toMatchObject([{ id: 'c1', selection, unsup: true }])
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
  answers.share_pending_changes = () => true // a file has changed since the dialog opened
  answers.publish_pack = () => new Promise<PublishResult>(done => (finish = done))
  await press('Publish update')
  await press('Cancel')
  await act(async () => finish({ ...nothing, cancelled: true }))
  expect(toasts()).toContain('Publishing cancelled')
  expect(document.body.textContent).toContain("You've changed this modpack")
  expect(calls('cancel_op')).toEqual([{ instanceId: expect.stringMatching(/^publish:shared-/) }])
})

test.each<[string, Partial<PackShare>]>([
  ['first', { last_published: null, incomplete: true }],
  ['later', {}],
])('whether a %s publication is public is asked until the host says so', async (_, before) => {
  const { answers, show } = await open(share(before))
  const known = useInstances.getState().instances[0]!
  answers.publish_pack = () => {
    answers.get_instances = () => [{ ...known, unconfirmed_share: true }]
    return { ...nothing, unconfirmed: true }
  }
  await press(before.incomplete ? 'Finish publishing' : 'Publish update')
  expect(toasts()).toContain('GitHub has everything and may still publish it.')
  const text = "GitHub hasn't confirmed the last publish"
  expect(document.body.textContent).toContain(text)

  await show(<></>)
  answers.get_instances = () => [{ ...known, share: share({ last_published: 'later' }) }]
  await show(<Page />)
  expect(document.body.textContent).not.toContain(text)
  expect(document.body.textContent).toContain('Friends have your latest version.')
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
