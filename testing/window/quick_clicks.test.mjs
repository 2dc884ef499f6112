// Players who double-click everything, and press Enter twice: each thing happens once, to what they saw.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { startLauncher, until } from './launcher.mjs'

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

/** In the page: the middle of the last such element with this text. */
const middle = (selector, text) => {
  const found = [...document.querySelectorAll(selector)].findLast((one) => one.textContent.includes(text))
  const { left, top, width, height } = found.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

async function start(t) {
  const world = { 'VornickLauncher/instances/a/minecraft/saves/Cave/level.dat': 'damaged' }
  const app = await startLauncher(t, { files: Object.assign(world, ...[...'abcdefghi'].map(instance)) })
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.reload()
  await app.click('nav button', 'Instances')
  await app.waitFor('li[data-stop=i] button')
  /** Two clicks of the real pointer at a place of the page. */
  const clickTwice = async ({ x, y }) => {
    const [left, top] = await app.inPage(() => [screenX, screenY])
    await app.run('xdotool', ['mousemove', `${left + x}`, `${top + y}`, 'click', '--repeat', '2', '--delay', '100', '1'])
  }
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
  assert.notEqual(await app.find('li[data-stop=a]'), null) // the view has not gone to another instance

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

  await app.click('nav button', 'Worlds')
  await app.click('main h3', 'Cave')
  await sleep(300)
  await clickTwice(await app.inPage(middle, '[role=dialog] footer button', 'Back up'))
  await app.waitFor('[role=status] p', 'Backed up')
  await sleep(1000)
  assert.equal((await app.call('list_world_backups', { instanceId: 'a' })).length, 1)
})
