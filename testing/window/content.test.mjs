// An instance's mods in the real window, from the search to the last file.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices, until } from './launcher.mjs'

const instance = (id, fields = {}) => ({
  [`VornickLauncher/instances/${id}/instance.json`]: JSON.stringify({
    id,
    name: `Instance ${id}`,
    minecraft_version: '1.20.1',
    loader: 'fabric',
    loader_version: { channel: 'stable' },
    created_at: '2026-03-02T18:20:00Z',
    modpack_locked: false,
    ...fields,
  }),
})

test('a mod is found, installed with what it needs, switched off, updated and removed', async (t) => {
  const services = await startServices(t)
  const app = await startLauncher(t, { services, files: instance('a') })
  const folder = path.join(app.data, 'instances/a/minecraft/mods')
  const files = () => (fs.existsSync(folder) ? fs.readdirSync(folder).sort() : [])
  const filesBecome = (expected) => until(expected.join(' and ') || 'an empty folder', () => files().join() === expected.join())

  await app.click('nav button', 'Content')
  await app.waitFor('main p', 'Mods, resource packs and shaders go here')
  await app.click('main section button', 'Add content')
  await app.waitFor('[role=dialog] h3', 'Swift Chunks')
  await app.inPage(() => {
    const first = () => document.querySelector('[role=dialog] h3')
    const old = first()
    new MutationObserver(() => {
      if (first() === old) return
      const { x, y } = first().getBoundingClientRect()
      window.inTheWay ??= document.elementFromPoint(x + 5, y + 5).closest('article') !== null
    }).observe(document.querySelector('[role=dialog]'), { subtree: true, childList: true })
  })
  await app.type('[role=dialog] header input', 'lamps')
  await app.waitUntilGone('[role=dialog] h3', 'Swift Chunks')
  await app.click('[role=dialog] [aria-label="Evening Lamps"]')
  await app.waitFor('[role=dialog] p', 'Lanterns, street lamps')
  await app.screenshot('content-project.png')
  await app.use('View on Modrinth')
  await app.waitFor('[role=dialog] [role=alert]', 'No browser could be opened for http')
  assert.equal(await app.inPage(() => window.inTheWay), false) // of a click that was aimed at what had been found before
  await app.use('Back')
  const covered = await app.inPage(() => {
    const { top, bottom } = document.querySelector('[role=dialog] [role=alert]').getBoundingClientRect()
    const below = [...document.querySelectorAll('[role=dialog] :is(button, input)')].filter((one) => !one.closest('[role=alert], [inert]'))
    return below.filter((one) => one.getBoundingClientRect().top < bottom && one.getBoundingClientRect().bottom > top).map((one) => one.outerHTML)
  })
  assert.deepEqual(covered, [])
  await app.click('[role=dialog] [aria-label="Evening Lamps"]')
  await app.use('Add')
  await app.waitFor('[role=status] p', 'Installed Evening Lamps (+1 dependency)')
  assert.deepEqual(files(), ['common-ground-3.jar', 'evening-lamps-1.1.jar'])
  await app.waitFor('[role=dialog] button', 'Reinstall')
  await app.click('[role=dialog] button[aria-label="Close"]')

  await app.use('Evening Lamps') // the switch goes by the mod's name
  await filesBecome(['common-ground-3.jar', 'evening-lamps-1.1.jar.disabled'])
  await app.screenshot('content.png')

  await app.use('Export content list')
  await app.use('CSV')
  await app.use('Export')
  await app.waitFor('[role=status] p', 'Content list exported')
  const list = fs.readFileSync(path.join(app.data, 'Instance-a-content.csv'), 'utf8').split('\n') // there is no "Downloads"
  assert.match(list[2], /^Evening Lamps,1\.1\.0,evening-lamps-1\.1\.jar,lampwright,http/)

  const [lamps] = await app.call('search_content', { instanceId: 'a', query: 'lamps', projectType: 'mod', source: 'modrinth', filters: {}, offset: 0 })
  await fetch(`${new URL(services.modrinth).origin}/content/modrinth`, {
    method: 'POST',
    body: JSON.stringify({ id: lamps.project_id, title: 'Evening Lamps', files: [{ name: 'evening-lamps-2.jar', version: '2.0' }] }),
  })
  await app.use('Update all')
  await app.click('[role=dialog] footer button', 'Update 1')
  await app.waitFor('[role=status] p', 'Updated Evening Lamps')
  await filesBecome(['common-ground-3.jar', 'evening-lamps-2.jar.disabled'])

  await app.waitFor('[role=row]', '2.0')
  await app.waitUntilGone('[role=dialog]') // a double click does not wait by itself
  const bin = '[role=row] button[aria-label="Remove"]'
  await app.doubleClick(bin) // the other mod's bin comes up under the pointer
  await until('one row', () => app.inPage((selector) => document.querySelectorAll(selector).length === 1, bin))
  await app.use('Refresh')
  await until('one file', () => files().length === 1)
  await app.click(bin)
  await filesBecome([])
  await app.waitFor('main p', 'Mods, resource packs and shaders go here')
  assert.deepEqual(await app.call('list_mods', { instanceId: 'a' }), [])
})

test('content that the launcher may not fetch is installed once the player has downloaded it, one after the other', async (t) => {
  const services = await startServices(t)
  const app = await startLauncher(t, { services, files: instance('a') })
  const publish = async (name) => {
    const project = { title: `Guarded ${name}`, files: [{ name: `${name}.jar`, manual_only: true }] }
    const answer = await fetch(`${new URL(services.modrinth).origin}/content/curseforge`, { method: 'POST', body: JSON.stringify(project) })
    return (await answer.json()).files[0].url
  }
  const files = { Garden: await publish('Garden'), Gate: await publish('Gate'), Grove: await publish('Grove') }
  const downloads = path.join(app.home, 'Downloads')
  fs.mkdirSync(downloads, { recursive: true })
  await app.call('save_settings', { changes: { manual_download_folders: [downloads] } })
  await app.reload()

  await app.click('nav button', 'Content')
  await app.click('main section button', 'Add content')
  await app.use('CurseForge')
  await app.type('[role=dialog] header input', 'guarded')
  const found = () => [...document.querySelectorAll('[role=dialog] article')].map((one) => one.textContent.includes('Guarded'))
  await until('nothing but these', async () => (await app.inPage(found)).join() === 'true,true,true')
  await app.inPage(() => document.querySelectorAll('[role=dialog] article button[title="Install latest version"]').forEach((button) => button.click()))
  await app.waitFor('[role=dialog] h3', 'Manual downloads required')
  await app.screenshot('content-by-hand.png')
  const asked = () => app.inPage(() => [...document.querySelectorAll('[role=dialog] h2')].at(-1).textContent.match(/^Guarded (.+)/)?.[1])
  const givenUp = await asked()
  await app.use('Back')
  const installed = []
  let last = givenUp
  for (let i = 0; i < 2; i++) {
    last = await until('the next one', async () => [await asked()].find((name) => name && name !== last))
    const file = await fetch(files[last], { headers: { 'x-api-key': 'test' } })
    fs.writeFileSync(path.join(downloads, `${last}.jar`), Buffer.from(await file.arrayBuffer()))
    await app.waitFor('[role=status] p', `Installed Guarded ${last}`)
    installed.push(`${last}.jar`)
  }
  assert.deepEqual(fs.readdirSync(path.join(app.data, 'instances/a/minecraft/mods')).sort(), installed.sort())
  await until('the button of what was given up', () => app.inPage(() => document.querySelectorAll('[role=dialog] article [aria-busy=true]').length === 0))
})

test('descriptions of thousands of tags and cells leave the page in use', async (t) => {
  const services = await startServices(t)
  const wide = (mark) => `|${`${mark}|`.repeat(4000)}\n`
  const descriptions = { Tags: '<b>'.repeat(12_500), Divisions: '<div>'.repeat(12_500), Table: wide('a') + wide('-') + '|b|\n'.repeat(4000), Nothing: 'A quiet mod.' }
  for (const [name, description] of Object.entries(descriptions))
    await fetch(`${new URL(services.modrinth).origin}/content/modrinth`, {
      method: 'POST',
      body: JSON.stringify({ title: `Hostile ${name}`, description, files: [{ name: `${name}.jar` }] }),
    })
  const app = await startLauncher(t, { services, files: instance('a') })
  await app.click('nav button', 'Content')
  await app.click('main section button', 'Add content')
  await app.type('[role=dialog] header input', 'Hostile')
  for (const name of Object.keys(descriptions)) {
    await app.click(`[role=dialog] [aria-label="Hostile ${name}"]`)
    await app.waitFor('[role=dialog] .markdown', name === 'Nothing' ? 'A quiet mod.' : '')
    await app.use('Back')
  }
})
