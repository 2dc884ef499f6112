// What a player does while something else goes on, in the real window.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { disturb, dropFiles, startLauncher, startServices } from './launcher.mjs'

/** Starts the installation of a pack whose files take this long to come. */
async function installSlowly(app, services, milliseconds) {
  await app.use('New instance')
  await app.use('Modrinth')
  await app.use('Quiet Valley')
  await app.use('Install latest')
  await app.waitFor('button', 'Install without extras')
  await disturb(services, '/modrinth/*', { delay: milliseconds })
  await app.use('Install without extras')
  await app.waitFor('main h1', 'Quiet Valley')
  await app.waitFor('main [role=status]', 'Installing modpack')
  await disturb(services, '/modrinth/*', {})
}

async function start(t, options = {}) {
  const services = await startServices(t)
  const app = await startLauncher(t, { services, ...options })
  await app.waitFor('main')
  await app.call('create_custom_instance', { name: 'Harbour', minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: '' })
  await app.reload()
  await app.click('nav button', 'Instances')
  return { app, services }
}

test('a second pack has to wait; the first one goes on, and can be cancelled', async (t) => {
  const { app, services } = await start(t, { manager: true })
  const headers = { 'user-agent': 'Vornick test' }
  const [version] = await (await fetch(`${services.modrinth}/project/quiet-valley/version`, { headers })).json()
  const pack = path.join(app.home, 'From Ann.mrpack')
  fs.writeFileSync(pack, Buffer.from(await (await fetch(version.files[0].url)).arrayBuffer()))

  await installSlowly(app, services, 30_000)
  await app.click('nav button', 'Instances')
  await dropFiles(app, [pack])
  await app.use('Install without extras')
  await app.waitFor('[role=dialog] [role=alert]', 'Another modpack is being installed')
  await app.screenshot('meanwhile-refused.png')
  await app.use('Back')
  await app.click('[role=dialog] header [aria-label="Close"]')
  await app.waitUntilGone('[role=dialog]')
  await app.click('main li button', 'Quiet Valley')
  await app.waitFor('main [role=status]', 'Installing modpack')
  await app.use('Cancel download')
  await app.waitFor('[role=status] p', 'Install cancelled')
  await app.waitFor('main h1', 'Harbour')
  assert.deepEqual((await app.call('get_instances')).map(({ name }) => name), ['Harbour'])
})

test('whoever has turned to something else stays there when an installation ends, and its notice leads to the instance', async (t) => {
  const { app, services } = await start(t)
  await installSlowly(app, services, 6000)
  await app.click('nav button', 'Servers')
  await app.use('Add server')
  await app.type('[aria-label="Server name"]', 'Guild')
  await app.waitFor('[role=status] p', 'Installed Quiet Valley')
  await app.screenshot('meanwhile-form.png')
  assert.equal(await app.inPage(() => document.activeElement.value), 'Guild')
  await app.click('[role=status] button', 'Installed Quiet Valley')
  await app.waitFor('main h1', 'Quiet Valley')
  await app.startAgain(['go', 'worlds'])
  await app.waitFor('main h1', 'Worlds')
  assert.equal(await app.inPage(() => document.querySelector('[aria-label="Server name"]').value), 'Guild')
  await app.type('[aria-label="Server address"]', 'guild.example')
  await app.click('[role=dialog] footer button', 'Add server')
  await app.waitUntilGone('[role=dialog]')
  await app.click('nav button', 'Servers')
  await app.waitFor('main li', 'guild.example')
})

test('a notice lies over nothing that a view ends with, and an error moves nothing', async (t) => {
  const { app, services } = await start(t)
  const [{ id }] = await app.call('get_instances')
  const cave = path.join(app.data, 'instances', id, 'minecraft/saves/Cave')
  fs.mkdirSync(cave, { recursive: true })
  fs.writeFileSync(path.join(cave, 'level.dat'), 'damaged')
  await app.call('save_settings', { changes: { reduce_motion: true } }) // which shortens no time that is there to react
  await app.reload()
  await app.click('nav button', 'Instances')
  await installSlowly(app, services, 60_000)
  await app.inPage(() => {
    window.inTheWay = []
    new MutationObserver((changes) => {
      for (const one of changes.flatMap(({ addedNodes }) => [...addedNodes]).filter((node) => node.parentElement?.matches('[role=status]:has(p)'))) {
        for (const movement of one.getAnimations()) movement.currentTime = 300
        const { x, y, width, height } = one.getBoundingClientRect()
        window.inTheWay.push(one.contains(document.elementFromPoint(x + width / 2, y + height / 2)))
      }
    }).observe(document.body, { subtree: true, childList: true })
  })
  for (const view of ['Instances', 'Settings', 'Launcher']) {
    await app.use(view)
    await app.waitFor('[role=status] p', 'Quiet Valley')
    await app.waitFor('main [data-scrolls] button')
    const [lowest, notice] = await app.inPage(async () => {
      const list = document.querySelector('main [data-scrolls]')
      list.scrollTop = list.scrollHeight
      await new Promise((done) => setTimeout(done, 500)) // the view comes with a movement
      const bottoms = [...list.querySelectorAll('button')].map((button) => button.getBoundingClientRect().bottom)
      return [Math.max(...bottoms), document.querySelector('[role=status] p').getBoundingClientRect().top]
    })
    await app.screenshot(`meanwhile-end-${view}.png`)
    assert.ok(lowest < notice, `${view} ends at ${lowest}, below ${notice}`)
  }
  assert.deepEqual(await app.inPage(() => window.inTheWay), [false]) // of a click that is on its way when it appears

  await app.use('Instances')
  await app.click('main li button', 'Harbour')
  await app.waitFor('main h1', 'Harbour')
  await app.use('Worlds')
  await app.waitFor('main h3', 'Cave')
  const noticeAt = () => app.inPage(() => [...document.querySelectorAll('[role=status] p')].find((one) => one.textContent.includes('Quiet Valley')).getBoundingClientRect().y)
  const wasAt = await noticeAt()
  await app.use('More actions')
  await app.use('Back up now')
  await app.waitFor('[role=status] p', 'Backed up “Cave”')
  assert.equal(await noticeAt(), wasAt)
  fs.rmSync(cave, { recursive: true })
  const places = () => app.inPage(() => [...document.querySelectorAll('main :is(h1, h3)')].map((one) => Math.round(one.getBoundingClientRect().y)))
  const before = await places()
  await app.use('More actions')
  await app.use('Back up now')
  await app.waitFor('main [role=alert]', 'world not found')
  await app.screenshot('meanwhile-error.png')
  assert.deepEqual(await places(), before)
})
