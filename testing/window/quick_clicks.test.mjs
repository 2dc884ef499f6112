// Players who double-click everything, and press Enter twice: each thing happens once, to what they saw.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { startLauncher, startServices, until } from './launcher.mjs'

const instance = (id) => ({
  [`VornickLauncher/instances/${id}/instance.json`]: JSON.stringify({
    id,
    name: `Castle ${id}`,
    minecraft_version: '1.21.1',
    loader: 'vanilla',
    loader_version: { channel: 'stable' },
    created_at: '2026-03-02T18:20:00Z',
  }),
})

/** In the page: the middle of the last such element with this text, or a place nearer to its left. */
const middle = (selector, text, across = 0.5) => {
  const found = [...document.querySelectorAll(selector)].findLast((one) => one.textContent.includes(text))
  const { left, top, width, height } = found.getBoundingClientRect()
  return { x: left + width * across, y: top + height / 2 }
}

/** Clicks of the real pointer at a place of the page, with pauses in milliseconds. The system's double click takes up to 400. */
async function clickAt(app, { x, y }, times, pause) {
  const [left, top] = await app.inPage(() => [screenX, screenY])
  const clicks = ['click', '--repeat', `${times}`, '--delay', `${pause}`, '1']
  await app.run('xdotool', ['mousemove', `${left + x}`, `${top + y}`, 'sleep', '0.1', ...clicks])
}

async function start(t) {
  const world = { 'VornickLauncher/instances/a/minecraft/saves/Cave/level.dat': 'damaged' }
  for (const name of 'abcdef') world[`VornickLauncher/instances/a/minecraft/mods/${name}.jar`] = 'damaged'
  const app = await startLauncher(t, { files: Object.assign(world, ...[...'abcdefghi'].map(instance)) })
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.reload()
  await app.click('nav button', 'Instances')
  await app.waitFor('li[data-stop=i] button')
  const clickTwice = (at) => clickAt(app, at, 2, 100)
  const openMenu = ({ x, y }) =>
    app.inPage((x, y) => void document.querySelector('li[data-stop]').dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, clientX: x, clientY: y })), x, y)
  return { app, clickTwice, openMenu }
}

test('a double click does nothing to what appears under the pointer', async (t) => {
  const { app, clickTwice, openMenu } = await start(t)
  const at = { x: 500, y: 200 }
  await openMenu(at)
  const item = await app.inPage(middle, '[role=menuitem]', 'Delete')
  await app.click('[role=menuitem]', 'Delete')
  await sleep(300) // it opens with a movement
  const answer = await app.inPage(middle, '[role=dialog] footer button', 'Delete')
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')
  await openMenu({ x: at.x + answer.x - item.x, y: at.y + answer.y - item.y })
  await clickTwice(answer)
  await sleep(300)
  await app.waitFor('[role=dialog]', 'Castle a')
  assert.equal((await app.call('get_instances')).length, 9)
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')
  await openMenu({ x: 400, y: 250 })
  await clickTwice(await app.inPage(middle, '[role=menuitem]', 'Rename')) // there is a card below
  await sleep(500)
  await app.type('li[data-stop=a] input:focus', 'Castle tower') // the field is still open
  await app.press('\uE007')
  await app.waitFor('li[data-stop=a]', 'Castle tower')

  await app.click('li[data-stop=i] [aria-label="Instance settings"]')
  await app.waitFor('main button', 'Delete instance')
  await sleep(500)
  await app.inPage(() => [...document.querySelectorAll('main button')].at(-1).scrollIntoView())
  await clickAt(app, await app.inPage(middle, 'main button', 'Delete instance', 0.9), 2, 600) // slower than a double click
  await sleep(300)
  assert.equal((await app.call('get_instances')).length, 9)

  await app.click('nav button', 'Play')
  await app.waitFor('main button', 'PLAY')
  await sleep(300)
  const play = await app.inPage(middle, 'main button', 'PLAY')
  await app.click('nav button', 'Instances')
  await app.waitFor('li[data-stop=i] button')
  await sleep(300)
  await clickTwice(play) // it selects the instance there
  await app.waitFor('main h1', 'Castle')
  await sleep(300)
  assert.equal(await app.find('main button', 'Preparing'), null)
  assert.equal(await app.find('[role=alert]'), null)

  await app.click('nav button', 'Servers')
  await app.use('Add server')
  await app.type('input[aria-label="Server address"]', 'harbour.example')
  await app.click('[role=dialog] footer button', 'Add server')
  await app.waitUntilGone('[role=dialog]')
  await clickTwice(await app.inPage(middle, 'main button', 'Add server')) // beside the form that it opens
  await sleep(300)
  await app.waitFor('[role=dialog]', 'Server address')
})

test('a double click on a bin removes one mod, and each other click one more', async (t) => {
  const { app } = await start(t)
  await app.click('nav button', 'Content')
  await app.waitFor('main [role=switch]')
  await sleep(300)
  const bin = await app.inPage(middle, '[data-cell="0"] [aria-label=Remove]', '')
  const mods = async () => (await app.call('list_mods', { instanceId: 'a' })).length
  await clickAt(app, bin, 2, 100)
  await until('the first to go', async () => (await mods()) === 5)
  await sleep(500)
  await clickAt(app, bin, 3, 500)
  await until('three more to go', async () => (await mods()) === 2)
})

test('who clicks on until the game runs does not stop it, and who stops it does not start it anew', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t), env: { JAVA_TOOL_OPTIONS: '-Dgame.stays=true' } })
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.call('create_custom_instance', { name: 'Castle', minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: 'stable' })
  await app.reload()
  await app.click('nav button', 'Play')
  await app.waitFor('main button', 'PLAY')
  await sleep(300)
  const play = await app.inPage(middle, 'main button', 'PLAY', 0.01) // a button shrinks while it is pressed
  const running = async () => (await app.call('get_running')).length
  for (const runs of [1, 0]) {
    await clickAt(app, play, 30, 150)
    await sleep(500)
    assert.equal(await running(), runs)
    await app.waitFor('main button', runs ? 'Game running' : 'PLAY')
    await app.run('xdotool', ['mousemove', '600', '300'])
    await until('the pointer to leave', () => app.inPage(() => !document.querySelector('main button:hover')))
  }
  await app.run('xdotool', ['keydown', 'Return', 'sleep', '2', 'keyup', 'Return'])
  assert.equal(await running(), 1)
})

test('a double click does not pass over the end of the welcome', async (t) => {
  const app = await startLauncher(t, { welcome: true })
  await app.click('[aria-label=Welcome] li:nth-last-child(2) button')
  await sleep(300)
  await clickAt(app, await app.inPage(middle, '[aria-label=Welcome] footer button', 'Next'), 2, 100)
  await sleep(500)
  await app.waitFor('[aria-label=Welcome] footer button', 'Finish')
})

test('a second click or Enter does nothing once more', async (t) => {
  const { app, clickTwice, openMenu } = await start(t)
  const exported = () => fs.readdirSync(app.data).filter((name) => name.endsWith('.zip'))
  await openMenu({ x: 500, y: 200 })
  await app.click('[role=menuitem]', 'Export')
  await until('the setup', () => app.inPage(() => document.querySelector('[role=dialog] footer button:last-child')?.disabled === false))
  await sleep(300)
  await clickTwice(await app.inPage(middle, '[role=dialog] footer button', 'Export'))
  await app.waitFor('[role=status] p', 'Exported to')
  await sleep(500)
  assert.equal(exported().length, 1)
  await app.click('[role=dialog] header [aria-label="Close"]')
  await app.waitUntilGone('[role=dialog]')

  await clickTwice(await app.inPage(middle, 'main button', 'New folder'))
  await sleep(500)
  assert.equal((await app.call('get_settings')).instance_folders.length, 1)

  await app.press('\uE009', 'k')
  await app.type('[role=dialog] input', '/modpack export packwiz')
  await sleep(300)
  await app.run('xdotool', ['key', 'Return', 'sleep', '0.05', 'key', 'Return'])
  await until('the second file', () => exported().length > 1)
  await sleep(500)
  assert.equal(exported().length, 2)

  await app.click('nav button', 'Servers')
  await app.use('Add server')
  await app.type('input[aria-label="Server address"]', 'harbour.example')
  await app.inPage(() => document.querySelector('[role=dialog] footer button:last-child').focus())
  await app.run('xdotool', ['key', 'Return', 'sleep', '0.05', 'key', 'Return'])
  await app.waitFor('main li', 'harbour.example')
  await sleep(500)
  assert.equal((await app.call('list_servers', { instanceId: 'a' })).length, 1)
  assert.equal(await app.find('[role=dialog]'), null)

  await app.click('nav button', 'Worlds')
  await app.click('main h3', 'Cave')
  await sleep(300)
  await clickTwice(await app.inPage(middle, '[role=dialog] footer button', 'Back up'))
  await app.waitFor('[role=status] p', 'Backed up')
  await sleep(1000)
  assert.equal((await app.call('list_world_backups', { instanceId: 'a' })).length, 1)
})
