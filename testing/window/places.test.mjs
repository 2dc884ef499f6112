// Worlds, servers and screenshots in the real window: with the game's files, a server that answers, and real pictures.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import path from 'node:path'
import { test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { gzipSync } from 'node:zlib'
import { startLauncher, until } from './launcher.mjs'

const picture = fs.readFileSync(fileURLToPath(new URL('../../frontend/public/Vornick-logo.png', import.meta.url)))
const game = 'VornickLauncher/instances/a/minecraft'
const files = {
  'VornickLauncher/instances/a/instance.json': JSON.stringify({
    id: 'a',
    name: 'A',
    minecraft_version: '1.21.1',
    loader: 'vanilla',
    loader_version: { channel: 'stable' },
    created_at: '2026-03-02T18:20:00Z',
    auto_join: { kind: 'world', folder: 'Höhle' },
  }),
}

const text = (value) => Buffer.concat([Buffer.from([value.length >> 8, value.length]), Buffer.from(value)])
function level(name, seed) {
  const number = Buffer.alloc(8)
  number.writeBigInt64BE(seed)
  const data = [Buffer.from([8]), text('LevelName'), text(name), Buffer.from([4]), text('RandomSeed'), number, Buffer.from([0])]
  return gzipSync(Buffer.concat([Buffer.from([10, 0, 0, 10]), text('Data'), ...data, Buffer.from([0])]))
}

const entries = (folder) => (fs.existsSync(folder) ? fs.readdirSync(folder) : [])

test('a world is backed up, its seed is exact, and it goes to the trash', async (t) => {
  const app = await startLauncher(t, {
    files: { ...files, [`${game}/saves/Höhle/level.dat`]: level('Deep cave', -4172144997902289642n), [`${game}/saves/Höhle/icon.png`]: picture },
  })
  const folder = path.join(app.data, 'instances/a/minecraft')
  await app.click('nav button', 'Worlds')
  await app.waitFor('h3', 'Deep cave')
  await app.waitFor('button', '-4172144997902289642')
  await until('the picture', () => app.inPage(() => document.querySelector('main img')?.naturalWidth > 0))
  await app.screenshot('worlds.png')

  await app.click('button[aria-label="More actions"]')
  await app.click('[role=menuitem]', 'Back up now')
  await app.waitFor('[role=status] p', 'Backed up “Deep cave”')
  const [backup] = entries(path.join(folder, 'backups'))
  assert.match(backup, /^Höhle_[-\d]+_[-\d]+\.zip$/)
  const utf8 = { ...process.env, LC_ALL: 'C.UTF-8' } // without it, Java finds no file of such a name
  const { out } = await app.run('jar', ['tf', path.join(folder, 'backups', backup)], { env: utf8 })
  assert.deepEqual(out.trim().split('\n').sort(), ['Höhle/icon.png', 'Höhle/level.dat'])

  await app.click('button[aria-label="More actions"]')
  await app.click('[role=menuitem]', 'Delete world')
  await app.click('[role=dialog] footer button', 'Delete')
  await app.waitFor('p', 'No worlds yet')
  await app.waitFor('[role=status] p', 'Deleted “Deep cave”')
  assert.deepEqual(entries(path.join(folder, 'saves')), [])
  assert.deepEqual(entries(path.join(app.env.XDG_DATA_HOME, 'Trash/files')), ['Höhle'])
  await until('no world to join', async () => (await app.call('get_instance', { id: 'a' })).auto_join === null)
})

test('without a trash, a world is deleted for good only when the player says so', async (t) => {
  const world = `${game}/saves/cave`
  const app = await startLauncher(t, { files: { ...files, [`${world}/level.dat`]: level('Deep cave', 1n), Trash: 'no folder' } })
  const folder = path.join(app.env.XDG_DATA_HOME, world)
  await app.click('nav button', 'Worlds')
  for (const answer of ['Cancel', 'Delete for good']) {
    await app.click('button[aria-label="More actions"]')
    await app.click('[role=menuitem]', 'Delete world')
    await app.waitFor('[role=dialog]', 'goes to the trash')
    await app.click('[role=dialog] footer button', 'Delete')
    await app.waitFor('[role=dialog]', "can't be moved to the trash")
    assert.ok(fs.existsSync(folder))
    await app.screenshot('no-trash.png')
    await app.click('[role=dialog] footer button', answer)
    await app.waitUntilGone('[role=dialog]')
  }
  await app.waitFor('[role=status] p', 'Deleted “Deep cave”')
  assert.ok(!fs.existsSync(folder))
})

test('a server is added, and shows who is there', async (t) => {
  const status = Buffer.from(JSON.stringify({ description: { text: 'Grüße', color: 'gold' }, players: { online: 3, max: 20 } }))
  const packet = Buffer.concat([Buffer.from([0, 0x80 | status.length, status.length >> 7]), status])
  const server = net.createServer((client) => {
    client.on('error', () => {})
    client.once('data', () => client.end(Buffer.concat([Buffer.from([0x80 | packet.length, packet.length >> 7]), packet])))
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  t.after(() => server.close())

  const [[config, instance]] = Object.entries(files)
  const feeds = { show_playercount: true, playercount_url: `127.0.0.1:${server.address().port}` }
  const app = await startLauncher(t, { files: { [config]: JSON.stringify({ ...JSON.parse(instance), ...feeds }) } })
  await app.waitFor('main section', '3/20 online')
  await app.click('nav button', 'Servers')
  await app.waitFor('p', 'No servers saved')
  await app.click('main button', 'Add server')
  await app.type('input[aria-label="Server address"]', `127.0.0.1:${server.address().port}`)
  await app.click('[role=dialog] button', 'Test')
  await app.waitFor('[role=dialog] [role=status]', 'Online · 3/20')
  await app.click('[role=dialog] footer button', 'Add server')
  await app.waitFor('main li', 'Grüße')
  await app.waitFor('main li', '3/20')
  const [saved] = await until('the saved server', async () => {
    const servers = await app.call('list_servers', { instanceId: 'a' })
    return servers.length > 0 && servers
  })
  assert.equal(saved.ip, `127.0.0.1:${server.address().port}`)
  await app.screenshot('servers.png')
})

test('screenshots get small copies once, and can be looked at, copied and deleted', async (t) => {
  const app = await startLauncher(t, { files: { ...files, [`${game}/screenshots/one.png`]: picture, [`${game}/screenshots/two.png`]: picture, [`${game}/screenshots/damaged.png`]: 'no picture' } })
  await app.click('nav button', 'Screenshots')
  await until('two pictures', () => app.inPage(() => [...document.querySelectorAll('main img')].filter((one) => one.naturalWidth > 0).length === 2))
  const copies = path.join(app.data, 'thumbnails')
  const made = entries(copies)
  assert.equal(made.length, 2)

  await app.click('main img[alt="one.png"]')
  await app.waitFor('[role=dialog] p', 'one.png')
  await until('the large picture', () => app.inPage(() => document.querySelector('[role=dialog] img')?.naturalWidth > 480))
  await app.screenshot('screenshot.png')
  const places = () => app.inPage(() => [...document.querySelectorAll('[role=dialog] button')].map((one) => one.getBoundingClientRect().x))
  const before = await places()
  await app.click('[role=dialog] button', 'Copy')
  await app.waitFor('[role=dialog] button', 'Copied')
  assert.deepEqual(await places(), before) // no neighbour moves away under the pointer
  await app.click('[role=dialog] button', 'Delete')
  await app.waitUntilGone('main img[alt="one.png"]')
  await until('the end of the file', () => !entries(path.join(app.data, 'instances/a/minecraft/screenshots')).includes('one.png'))

  await app.click('nav button', 'Play')
  await app.click('nav button', 'Screenshots')
  await app.waitFor('main img[alt="two.png"]')
  assert.deepEqual(entries(copies).filter((name) => name.endsWith('_s.jpg')), made)
})
