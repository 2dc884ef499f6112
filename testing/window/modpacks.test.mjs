// Modpacks in the real window, from finding one to playing it.
import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { disturb, dropFiles, startLauncher, startServices, until } from './launcher.mjs'

const stays = { JAVA_TOOL_OPTIONS: '-Dgame.stays=true -Dgame.logs=true' }

async function startPlaying(t, options = {}, heading = 'Your next world starts here') {
  const services = { ...(await startServices(t)), ...options.services }
  const app = await startLauncher(t, { env: stays, ...options, services })
  await app.waitFor('main')
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.reload()
  await app.waitFor('h1', heading)
  return { app, services }
}

const exists = (...parts) => fs.existsSync(path.join(...parts))

async function gameFolder(app, name) {
  const instances = await app.call('get_instances')
  return path.join(app.data, 'instances', instances.find((one) => one.name === name).id, 'minecraft')
}

async function play(app, button) {
  await until('the end of the install', () => app.inPage(() => document.querySelector('main [role=progressbar]') === null))
  await app.use(button)
  await app.waitFor('main button', 'Game running')
}

test('a modpack is found, looked at, installed with one of its parts, and played', async (t) => {
  const { app } = await startPlaying(t)
  await app.use('Browse modpacks')
  await app.waitFor('article', 'Quiet Valley')
  await app.screenshot('modpacks-1-browser.png')
  await app.type('input[aria-label^=Search]', 'valley')
  await app.waitUntilGone('article', 'Amber Coast') // clicks on new results count once they have stood a moment
  await app.use('Quiet Valley')
  await app.waitFor('h3', 'Quiet Valley')
  await app.screenshot('modpacks-2-details.png')
  await app.use('Install latest')
  await app.waitFor('[role=checkbox]', 'Evening Lamps')
  await app.screenshot('modpacks-3-parts.png')
  await app.click('[role=checkbox]', 'Evening Lamps')
  await app.use('Install with 1 extra')
  await app.waitFor('main h1', 'Quiet Valley')
  await play(app, 'PLAY')
  await app.screenshot('modpacks-10-play.png')
  const game = await gameFolder(app, 'Quiet Valley')
  for (const file of ['mods/evening-lamps-1.1.jar', 'mods/common-ground-3.jar', 'config/valley.json']) assert.ok(exists(game, file), file)
})

const askCurseforge = async (services, address) =>
  (await (await fetch(services.curseforge + address, { headers: { 'x-api-key': 'test' } })).json()).data

/** The one file that the examples' author forbids to fetch, and an empty folder in which the launcher looks for it. */
async function findForbiddenFile(app, services) {
  const [maps] = await askCurseforge(services, '/mods/search?gameId=432&classId=6&searchFilter=Forbidden%20Maps')
  const [{ id, fileName }] = await askCurseforge(services, `/mods/${maps.id}/files`)
  const place = `${String(id).slice(0, 4)}/${Number(String(id).slice(4))}/${fileName}`
  const file = await fetch(`${services['curseforge-cdn']}/files/${place}`, { headers: { 'x-api-key': 'test' } })
  const folder = path.join(app.home, 'Downloads')
  fs.mkdirSync(folder, { recursive: true })
  await app.call('save_settings', { changes: { manual_download_folders: [folder] } })
  await app.reload()
  return { fileName, bytes: Buffer.from(await file.arrayBuffer()), download: path.join(folder, fileName) }
}

test('a file that the launcher may not fetch is taken once its download has ended', async (t) => {
  const { app, services } = await startPlaying(t)
  const { fileName, bytes, download } = await findForbiddenFile(app, services)
  await app.use('Browse modpacks')
  await app.use('CurseForge')
  await app.use('Quiet Valley')
  await app.use('Install latest')
  await app.waitFor('button', 'Install without extras')
  await app.use('Install without extras')
  await app.waitFor('h4', 'Files needed (0/1)')
  await app.screenshot('modpacks-4-by-hand.png')
  fs.writeFileSync(download, bytes.subarray(0, bytes.length / 2)) // a browser that is not done
  await new Promise((done) => setTimeout(done, 2500))
  await app.waitFor('h4', 'Files needed (0/1)')
  fs.writeFileSync(download, bytes)
  await app.waitFor('main h1', 'Quiet Valley')
  await play(app, 'PLAY')
  assert.deepEqual(fs.readFileSync(path.join(await gameFolder(app, 'Quiet Valley'), 'mods', fileName)), bytes)
})

test('an update asks for what it may not fetch, and keeps what the player did', async (t) => {
  const { app, services } = await startPlaying(t)
  const { fileName, bytes, download } = await findForbiddenFile(app, services)
  await app.use('Browse modpacks')
  await app.use('CurseForge')
  await app.use('Quiet Valley')
  await app.use('Versions')
  await app.click('li:last-child button', 'Install') // the first version, which has no such file
  await app.use('Install without extras')
  await app.waitFor('main h1', 'Quiet Valley')
  await app.waitFor('main button', 'PLAY')
  const game = await gameFolder(app, 'Quiet Valley')
  const own = { 'options.txt': 'renderDistance:3\n', 'mods/my-own.jar': 'mine', 'saves/Home/level.dat': 'home' }
  for (const [file, text] of Object.entries(own)) {
    fs.mkdirSync(path.dirname(path.join(game, file)), { recursive: true })
    fs.writeFileSync(path.join(game, file), text)
  }

  await app.use('Instance settings')
  await app.use('Change / update version')
  await app.screenshot('modpacks-8-versions.png')
  await app.use('Switch')
  await app.waitFor('[role=dialog] h4', 'Files needed (0/1)')
  await app.screenshot('modpacks-9-update.png')
  fs.writeFileSync(download, bytes)
  await until('the new version', () => exists(game, 'mods', fileName))
  await app.waitFor('[role=status] p', 'Modpack is up to date')
  for (const [file, text] of Object.entries(own)) assert.equal(fs.readFileSync(path.join(game, file), 'utf8'), text)
})

test('what is dropped on the window opens: a shared pack, and a pack file, which is installed', async (t) => {
  const { app, services } = await startPlaying(t, { manager: true })
  const headers = { 'user-agent': 'Vornick test' }
  const [version] = await (await fetch(`${services.modrinth}/project/quiet-valley/version`, { headers })).json()
  const pack = path.join(app.home, 'From Ann.MRPACK')
  fs.writeFileSync(pack, Buffer.from(await (await fetch(version.files[0].url)).arrayBuffer()))
  const shared = path.join(app.home, 'Team.packwiz')
  fs.writeFileSync(shared, '{"pack_url": "https://example.org/pack.toml", "name": "Team", "author": "Ann"}')
  await dropFiles(app, [shared])
  await app.waitFor('[role=dialog] p', 'Shared by Ann')
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')

  await dropFiles(app, [pack])
  await app.use('Install without extras')
  await app.waitFor('main h1', 'From Ann')
  await play(app, 'PLAY')
})

test('zip files of both other kinds are installed when they are dropped', async (t) => {
  const texts = { '/big.jar': 'big', '/small.jar': 'small' }
  const address = await serve(t, texts)
  const { app, services } = await startPlaying(t, { manager: true })
  const zip = async (name, documents) => {
    const folder = path.join(app.home, name)
    for (const [file, text] of Object.entries(documents)) {
      fs.mkdirSync(path.dirname(path.join(folder, file)), { recursive: true })
      fs.writeFileSync(path.join(folder, file), text)
    }
    const packed = await app.run('/usr/bin/python3', ['-m', 'zipfile', '-c', `${folder}.zip`, ...fs.readdirSync(folder)], { cwd: folder })
    assert.equal(packed.code, 0)
    return `${folder}.zip`
  }
  await dropFiles(app, [await zip('From Ann', packwizPack('My pack #1', address))])
  await app.click('[role=radio]', 'small')
  await app.waitFor('[role=dialog] p', 'From Ann')
  await app.use('Install')
  await app.waitFor('main h1', 'Harbour')
  await play(app, 'PLAY')
  assert.deepEqual(fs.readdirSync(path.join(await gameFolder(app, 'Harbour'), 'mods')), ['small-map.jar'])

  const [lamps] = await askCurseforge(services, '/mods/search?gameId=432&classId=6&searchFilter=Evening%20Lamps')
  const [file] = await askCurseforge(services, `/mods/${lamps.id}/files`)
  const manifest = {
    minecraft: { version: '1.20.1', modLoaders: [{ id: 'fabric-0.16.9', primary: true }] },
    manifestType: 'minecraftModpack',
    manifestVersion: 1,
    name: 'Lamps',
    files: [{ projectID: lamps.id, fileID: file.id, required: true }],
    overrides: 'overrides',
  }
  await app.use('Instances')
  await dropFiles(app, [await zip('From Ben', { 'manifest.json': JSON.stringify(manifest), 'overrides/options.txt': 'fov:0.5' })])
  await app.waitFor('main h1', 'From Ben')
  await play(app, 'PLAY')
  const game = await gameFolder(app, 'From Ben')
  assert.deepEqual([fs.readdirSync(path.join(game, 'mods')).length, exists(game, 'options.txt')], [1, true])
})

test('a pack that is given up leaves nothing, and the next one does not wait for it', async (t) => {
  const { app, services } = await startPlaying(t)
  await app.use('Browse modpacks')
  await app.use('Amber Coast')
  await app.waitFor('button:not(:disabled)', 'Install latest')
  await disturb(services, '/modrinth/*', { delay: 4000 })
  await app.use('Install latest')
  await app.press('\uE00C') // Escape
  await app.waitFor('[role=dialog]', 'Cancel download?')
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')
  await disturb(services, '/modrinth/*', {})

  await app.use('Browse modpacks')
  await app.use('Quiet Valley')
  await app.use('Install latest')
  await app.use('Install without extras')
  await app.waitFor('main h1', 'Quiet Valley')
  await app.waitFor('[role=status] p', 'Installed Quiet Valley')
  assert.deepEqual((await app.call('get_instances')).map(({ name }) => name), ['Quiet Valley'])
})

/** Where the stand-in has the files of the project that this finds at Modrinth. */
async function filesOf(services, query) {
  const found = await fetch(`${services['stand-in']}/modrinth/search?query=${query}&index=relevance&limit=1`, { headers: { 'user-agent': 'Vornick' } })
  return `/content/modrinth-files/${(await found.json()).hits[0].project_id}/*`
}

test('a pack whose mods break off is not played without them, and the next attempt goes on', async (t) => {
  const { app, services } = await startPlaying(t)
  const files = await filesOf(services, 'common')
  await disturb(services, files, { cut_at: 20 })
  await app.use('Browse modpacks')
  await app.use('Quiet Valley')
  await app.use('Install latest')
  await app.use('Install without extras')
  await app.waitFor('[role=alert], [role=status]', 'Modpack install failed: The server cannot be reached')
  await app.screenshot('modpacks-11-broken-off.png')
  await app.use('INSTALL')
  await app.waitFor('[role=alert]', 'The server cannot be reached')
  await app.screenshot('modpacks-12-still-broken-off.png')

  await disturb(services, files, {})
  await play(app, 'INSTALL')
  assert.deepEqual(fs.readdirSync(path.join(await gameFolder(app, 'Quiet Valley'), 'mods')).length, 3)
})

test('an update whose mods break off over https leaves the version that is installed', async (t) => {
  const services = await startServices(t, { https: true })
  const { app } = await startPlaying(t, { services })
  await app.use('Browse modpacks')
  await app.use('Quiet Valley')
  await app.use('Versions')
  await app.click('li:last-child button', 'Install')
  await app.use('Install without extras')
  await app.waitFor('main button', 'PLAY')
  const game = await gameFolder(app, 'Quiet Valley')
  const mods = () => fs.readdirSync(path.join(game, 'mods')).sort()
  const before = mods()

  const files = await filesOf(services, 'maps')
  await disturb(services, files, { cut_at: 20 })
  await app.use('Instance settings')
  const update = async () => {
    await app.use('Change / update version')
    await app.use('Switch')
  }
  await update()
  await app.waitFor('[role=status] p', 'Quiet Valley: The server cannot be reached')
  assert.deepEqual(mods(), before)

  await disturb(services, files, {})
  await update()
  await app.waitFor('[role=status] p', 'Modpack is up to date')
  assert.notDeepEqual(mods(), before)
})

/** Serves these texts, by their paths; a number is the status of a refusal. */
async function serve(t, texts) {
  const server = http.createServer(({ url }, reply) => {
    const text = texts[url] ?? 404
    reply.statusCode = typeof text === 'number' ? text : 200
    reply.end(typeof text === 'number' ? '' : text)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  t.after(() => server.close())
  return `http://127.0.0.1:${server.address().port}`
}

const sha256 = (text) => createHash('sha256').update(text).digest('hex')

/** The documents of a packwiz pack with one mod for each choice of its map, below this path. */
function packwizPack(folder, address) {
  const mods = Object.fromEntries(
    ['big', 'small'].map((size) => [
      `mods/${size}-map.pw.toml`,
      `name = "${size} map"
filename = "${size}-map.jar"
[download]
url = "${address}/${size}.jar"
hash-format = "sha256"
hash = "${sha256(size)}"
`,
    ]),
  )
  const entries = Object.entries(mods).map(([file, text]) => `[[files]]\nfile = "${file}"\nhash = "${sha256(text)}"\nmetafile = true\n`)
  const index = `hash-format = "sha256"\n${entries.join('')}`
  const documents = {
    ...mods,
    'index.toml': index,
    'pack.toml': `name = "Harbour"
pack-format = "packwiz:1.1.0"
version = "1"
[index]
file = "index.toml"
hash-format = "sha256"
hash = "${sha256(index)}"
[versions]
minecraft = "1.20.1"
fabric = "0.16.9"
unsup = "1.0"
`,
    'unsup.toml': `[flavor_groups.map]
name = "Map"
choices = ["big", "small"]
[metafile.big-map]
flavors = "big"
[metafile.small-map]
flavors = "small"
`,
  }
  return Object.fromEntries(Object.entries(documents).map(([name, text]) => [`${folder}/${name}`, text]))
}

test('a repository offers its branches, and the pack its flavours', async (t) => {
  const texts = { '/big.jar': 'big', '/small.jar': 'small', '/repos/ann/pack/branches?per_page=100&page=1': '[{"name":"beta"},{"name":"main"},{"name":"empty"}]' }
  const address = await serve(t, texts)
  for (const branch of ['main', 'beta']) Object.assign(texts, packwizPack(`/ann/pack/${branch}`, address))
  const { app } = await startPlaying(t, { services: { 'github-web': 'https://github.com', 'github-api': address, 'github-raw': address } })
  await app.use('New instance')
  await app.use('packwiz')
  await app.type('input[placeholder^="https://github.com"]', 'https://github.com/ann/pack')
  await app.use('Find branches')
  await app.waitFor('[role=combobox]', 'main')
  await app.use('Add packwiz instance')
  await app.click('[role=radio]', 'small')
  await app.screenshot('modpacks-7-flavours.png')
  await app.use('Install')
  await app.waitFor('main h1', 'Harbour')
  await play(app, 'PLAY')
  assert.deepEqual(fs.readdirSync(path.join(await gameFolder(app, 'Harbour'), 'mods')), ['small-map.jar'])
})

test('PLAY says why a pack cannot ask for its flavours, and asks once it can', async (t) => {
  const texts = { '/big.jar': 'big', '/small.jar': 'small' }
  const address = await serve(t, texts)
  const record = { id: 'harbour', name: 'Harbour', minecraft_version: '1.20.1', loader: 'fabric', loader_version: { channel: 'stable' }, created_at: '2026-03-02T18:20:00Z' }
  const pack = { kind: 'packwiz', url: `${address}/pack/pack.toml`, unsup: true }
  const { app } = await startPlaying(t, { files: { 'VornickLauncher/instances/harbour/instance.json': JSON.stringify({ ...record, pack }) } }, 'Harbour')
  await app.use('PLAY')
  await app.waitFor('main [role=alert]', 'no longer there')
  Object.assign(texts, packwizPack('/pack', address))
  await app.use('PLAY')
  await app.click('[role=radio]', 'small')
  await app.use('Install & play')
  await app.waitFor('main button', 'Game running')
  assert.deepEqual(fs.readdirSync(path.join(await gameFolder(app, 'Harbour'), 'mods')), ['small-map.jar'])
})

test('the player reads what a server refuses, tries again, and goes on without it', async (t) => {
  const texts = { '/big.jar': 'big', '/small.jar': 403 }
  const address = await serve(t, texts)
  Object.assign(texts, packwizPack('/pack', address))
  const { app } = await startPlaying(t)
  await app.call('create_packwiz_instance', { name: 'Harbour', url: `${address}/pack/pack.toml` })
  await app.reload()
  await app.click('nav button', 'Instances')
  await app.click('article, li', 'Harbour')
  for (const button of ['INSTALL', 'Try again']) {
    await app.use(button)
    await app.waitFor('[role=alert]', 'Some files could not be downloaded')
    await app.waitFor('main li', '403 Forbidden: small-map.jar')
    await app.click('[role=alert] button:last-child')
  }
  await app.screenshot('modpacks-13-refused.png')
  await app.use('Go on without them')
  await app.waitFor('main', "1 file couldn't be downloaded.")
  await play(app, 'PLAY')
  assert.deepEqual(fs.readdirSync(path.join(await gameFolder(app, 'Harbour'), 'mods')), ['big-map.jar'])
})

test('an instance of another launcher becomes one here', async (t) => {
  const old = 'PrismLauncher/instances/Cosy'
  const { app } = await startPlaying(t, {
    files: {
      [`${old}/instance.cfg`]: '[General]\nname=Cosy Cottage\n',
      [`${old}/mmc-pack.json`]: '{"components":[{"uid":"net.minecraft","version":"1.20.1"}]}',
      [`${old}/.minecraft/options.txt`]: 'fov:0.5',
      'PrismLauncher/instances/instgroups.json': '{"groups":{"Evenings":{"instances":["Cosy"]}}}',
    },
  })
  await app.use('New instance')
  await app.use('Import')
  await app.click('[role=checkbox]', 'Cosy Cottage')
  await app.screenshot('modpacks-6-import.png')
  await app.use('Import 1 selected')
  await app.waitFor('main h1', 'Cosy Cottage')
  assert.equal(fs.readFileSync(path.join(await gameFolder(app, 'Cosy Cottage'), 'options.txt'), 'utf8'), 'fov:0.5')
  await app.use('Instances')
  await app.waitFor('section', 'Evenings')
})
