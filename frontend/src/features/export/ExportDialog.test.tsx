import { act } from 'react'
import { expect, test } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { deferred, stubNative } from '../../../dev/stubNative'
import { PackChoices, setupOf } from '../../../dev/packChoices'
import { control, enter, press, showPage } from '../../../dev/testPage'
import type { ExportConfig } from '../../native/records'
import { ExportDialog } from './ExportDialog'

const selection = { ...setupOf().selection, mods: ['mods/a.jar'], files: [], known_mods: ['mods/a.jar'] }
const group = { id: 'light', name: 'Light', description: '', side: 'both', choices: [] }
const saved = (fields: Partial<ExportConfig>) =>
  ({ id: 'c1', name: 'Saved', format: 'packwiz', pack_name: 'Keep', author: 'Ann', version: '2.0', selection, unsup: true, sign: true, sign_format: '', created_at: 1, ...fields }) as ExportConfig

let opened = 0

async function open(...configs: ExportConfig[]) {
  const mod = { path: 'mods/a.jar', name: 'a', filename: 'a.jar', category: 'mods', side: 'both', source: 'modrinth', project_id: 'p', version_id: 'v', enabled: true, part: 'included' as const }
  const choices = new PackChoices([mod], new Map([['options.txt', 1]]))
  const native = stubNative({
    list_export_configs: () => configs,
    export_tree: ({ configId }) => choices.tree(configs.find(({ id }) => id === configId) ?? setupOf()),
    change_setup: ({ setup, changes }) => choices.tree(choices.changed(setup, changes)),
    list_mods: () => [],
    export_modpack_selected: () => '/a.zip',
    reveal_path: () => null,
  })
  const castle = instance({ id: `export-${++opened}`, name: 'Castle', loader: 'neo_forge' })
  await showPage(<ExportDialog instance={castle} configId={configs[0]?.id} onClose={() => {}} />)
  return { native, exported: () => native.calls('export_modpack_selected') }
}

test('one press makes a pack of what is switched on', async () => {
  const { exported } = await open()
  await enter('Version', ' ')
  await press('Export')
  const meta = { name: 'Castle', author: '', version: '1.0.0', mc_version: '1.21.1', loader: 'neoforge', loader_version: null }
  expect(exported()).toMatchObject([{ format: 'packwiz', meta, unsup: false, sign: false, shown: ['mods/a.jar'] }])
})

test('all can be chosen, and none, and only what is there is counted', async () => {
  const { exported } = await open(saved({ selection: { ...selection, mods: ['mods/a.jar', 'mods/gone.jar'], files: ['gone'] } }))
  expect(document.body.textContent).toContain('1 mod and 0 other files')
  await press('Choose…')
  await press('Files 0')
  await press('Select all')
  await press('Export')
  await press('Select none')
  await press('Export')
  expect(exported().map(({ selection, shown }) => [selection.files, shown])).toEqual([
    [['gone', 'options.txt'], ['mods/a.jar', 'options.txt']],
    [[], ['mods/a.jar']],
  ])
})

test('while a setup is being saved, no other one can be opened in its place', async () => {
  const { native } = await open(saved({}), saved({ id: 'c2', name: 'Other' }))
  const answer = deferred<ExportConfig>()
  native.answers.save_export_config = () => answer.promise
  await enter('Version', '3.0')
  await press('Save changes')
  const other = () => [...document.querySelectorAll('nav button')].find(button => button.textContent?.startsWith('Other'))!
  expect(other().closest('[inert]')).not.toBeNull()
  await act(async () => answer.resolve(saved({ version: '3.0' })))
  expect(other().closest('[inert]')).toBeNull()
})

test('another kind of pack takes nothing away before the player agrees', async () => {
  const { exported } = await open(saved({ selection: { ...selection, flavor_groups: [group] } }))
  const choose = () => document.querySelectorAll<HTMLElement>('[role=radio]')[1]!.click()
  await act(async () => choose())
  for (const loss of ['1 flavor group', 'Pack signing', 'Author']) expect(document.body.textContent).toContain(`• ${loss}`)
  await press('Keep editing')
  await act(() => new Promise(done => setTimeout(done, 200))) // it fades first
  await press('Export')
  await act(async () => choose())
  await press('Switch & remove')
  await press('Export')
  expect(exported().map(({ format, sign, meta }) => [format, sign, meta!.author])).toEqual([
    ['packwiz', true, 'Ann'],
    ['modrinth', false, ''],
  ])
  expect(control('Save changes').matches(':disabled')).toBe(false)
})
