// A pack of an instance, from the choice of its files to the archive among the downloads.
import assert from 'node:assert/strict'
import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { findControl, startLauncher, startServices, until } from './launcher.mjs'

const game = 'VornickLauncher/instances/a/minecraft'
const files = {
  'VornickLauncher/instances/a/instance.json': JSON.stringify({
    id: 'a',
    name: 'Castle',
    minecraft_version: '1.20.1',
    loader: 'fabric',
    loader_version: { channel: 'exact', value: '0.15.0' },
    created_at: '2026-03-02T18:20:00Z',
    modpack_locked: false,
  }),
  [`${game}/config/lamps.toml`]: 'bright = true',
  [`${game}/config/maps/north.json`]: '{}',
  [`${game}/config/maps/south.json`]: '{}',
  [`${game}/options.txt`]: 'fov:0.5',
}

/** The archive's files, as `unzip` reads them. */
const entries = (archive) => execFileSync('unzip', ['-Z1', archive], { encoding: 'utf8' }).trim().split('\n').sort()
const read = (archive, file) => execFileSync('unzip', ['-p', archive, file], { encoding: 'utf8' })

test('a file for a friend takes one press; what is in it can be chosen, saved and used again', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t), files })
  const archives = () => fs.readdirSync(app.data).filter((name) => name.endsWith('.zip')) // there is no "Downloads"
  const lampsProject = { instanceId: 'a', query: 'lamps', projectType: 'mod', source: 'modrinth', filters: {}, offset: 0 }
  const [{ project_id: projectId }] = await app.call('search_content', lampsProject)
  await app.call('install_content', { instanceId: 'a', projectId, projectType: 'mod', source: 'modrinth' })
  const openExport = async () => {
    await app.click('nav button', 'Instances')
    await app.click('button[title="Instance settings"]')
    await app.use('New export')
    await app.waitFor('[role=dialog] h2', 'Export modpack')
  }

  await openExport()
  await app.use('Export')
  await app.waitFor('[role=status] p', 'Exported to')
  assert.deepEqual(archives(), ['Castle.zip'])
  assert.deepEqual(entries(path.join(app.data, 'Castle.zip')).filter((name) => /^mods|^config/.test(name)), ['mods/common-ground.pw.toml', 'mods/evening-lamps.pw.toml'])

  await app.use('Choose…')
  await app.waitFor('[role=gridcell]', 'Evening Lamps')
  await app.click('[role=gridcell] button', 'Optional')
  await app.type('[role=gridcell] input', 'For long evenings\uE007')
  await app.screenshot('export-mods.png')
  await app.click('[role=tab]', 'Flavors')
  await app.use('Enable flavors (unsup)')
  await app.use('Add flavor group')
  await app.type('input[aria-label="Group name"]', 'Map style\uE007')
  await app.type('[role=radiogroup] > div:last-child input', 'Big\uE007')
  await app.click('[role=radiogroup] > div:last-child [role=radio]')
  await app.screenshot('export-flavors.png')
  await app.click('[role=tab]', 'Mods')
  await app.waitFor('[role=gridcell]', 'Flavor')

  await app.click('[role=tab]', 'Files')
  await app.click('[role=gridcell]', 'config')
  // The rest by keyboard: down to "maps", which is ticked as a whole.
  await app.press('\uE015')
  await app.press('\uE015')
  await app.press(' ')
  await app.waitFor('[role=gridcell][aria-selected=true]', 'maps')
  await app.screenshot('export-files.png')

  await app.use('Save for later…')
  await app.clear('[role=dialog] form input')
  await app.inPage(() => {
    const save = document.querySelector('[role=dialog] form button')
    window.widths = [save.offsetWidth]
    new MutationObserver(() => window.widths.push(save.offsetWidth)).observe(save, { attributes: true })
  })
  await app.type('[role=dialog] form input', 'For the village\uE007')
  await app.waitFor('nav[aria-label="Saved exports"] button', 'For the village')
  const [idle, ...working] = await app.inPage(() => window.widths)
  assert.ok(working.length > 0 && working.every((width) => width === idle), `${working} instead of ${idle}`)
  await app.click('[role=dialog] button[title="Close"]')
  await app.waitUntilGone('[role=dialog]')

  await app.click('main button', 'For the village')
  await app.waitFor('[role=dialog] p', '2 other files')
  await app.screenshot('export.png')
  await app.use('Export')
  const second = await until('the second archive', () => archives().find((name) => name !== 'Castle.zip'))
  const archive = path.join(app.data, second)
  const names = entries(archive)
  assert.deepEqual(names.filter((name) => name.startsWith('config')), ['config/maps/north.json', 'config/maps/south.json'])
  const optional = names.filter((name) => name.endsWith('.pw.toml') && read(archive, name).includes('For long evenings'))
  assert.equal(optional.length, 1)
  assert.match(read(archive, 'unsup.toml'), /Map style/)
  assert.match(read(archive, 'unsup.toml').match(/name = .*/g).join(), /Map style\W+name = .Big/, 'players start with the first choice')

  // What changed is not lost to a click beside it.
  await app.type('input[aria-label="Author"]', 'Ada\uE007')
  await app.click('nav[aria-label="Saved exports"] button', 'New export')
  await app.use('Keep editing')
  await app.waitFor('nav[aria-label="Saved exports"] [aria-current]', 'For the village')
})

test('a pack is exported by keyboard alone', async (t) => {
  const [tab, enter, down] = ['\uE004', '\uE007', '\uE015']
  const app = await startLauncher(t, { services: await startServices(t), files })
  const reach = (name) =>
    until(`the focus on ${name}`, async () => (await app.inPage(findControl, name, true)) || app.press(tab))
  await app.waitFor('nav button', 'Instances')
  await reach('Instances')
  await app.press(enter)
  await app.waitFor('main li', 'Castle')
  await until('the focus on the instance', async () => {
    await app.press(tab)
    return app.inPage(() => document.activeElement.closest('li[data-stop]') !== null)
  })
  await app.press('\uE008', '\uE03A') // Shift F10
  await until('the focus on the menu', async () => {
    await app.press(down)
    return app.inPage(() => document.activeElement.textContent === 'Export…')
  })
  await app.press(enter)
  await app.waitFor('[role=dialog] p', 'other files')
  await reach('Export')
  await app.press(enter)
  await until('the archive', () => fs.existsSync(path.join(app.data, 'Castle.zip')))
  await app.press('\uE00C')
  await app.waitUntilGone('[role=dialog]')
})
