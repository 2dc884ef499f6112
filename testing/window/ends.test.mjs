// However the launcher ends, it keeps what was typed last; and damaged files keep nobody from using it.
import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { binary, startDesktop, startLauncher, startServices, until } from './launcher.mjs'

/** Nothing when the process or thread that it is about has ended meanwhile. */
const ifThere = (action) => {
  try {
    return action()
  } catch (error) {
    if (!['ENOENT', 'ESRCH'].includes(error.code)) throw error
  }
}

const tree = (id) => {
  const children = (task) => ifThere(() => fs.readFileSync(`/proc/${id}/task/${task}/children`, 'utf8').split(' ').filter(Boolean)) ?? []
  return [id, ...(ifThere(() => fs.readdirSync(`/proc/${id}/task`)) ?? []).flatMap(children).map(Number).flatMap(tree)]
}

test('the text of a focused field is saved when the session ends', async (t) => {
  const files = { 'VornickLauncher/settings.json': JSON.stringify({ close_to_tray: true }) }
  const desktop = await startDesktop(t, { files })
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP']) {
    const app = await startLauncher(t, { desktop })
    await app.click('nav button', 'Settings')
    await until('the field', () =>
      app.inPage(() => {
        const field = document.querySelector('input[aria-label="Post-exit command"]')
        field?.focus()
        field?.select()
        return Boolean(field)
      }),
    )
    for (const key of signal) await app.press(key)
    const launcher = await app.launcherId()
    for (const id of tree(launcher)) ifThere(() => process.kill(id, signal)) // a session ends all of them at once
    await until('its end', () => !fs.existsSync(`/proc/${launcher}/exe`))
    assert.equal(JSON.parse(fs.readFileSync(path.join(app.data, 'settings.json'))).post_exit_command, signal)
  }
})

test('a window that is wanted again while it closes stays', async (t) => {
  const app = await startLauncher(t)
  await app.waitFor('main')
  await app.inPage(() => {
    window.closings = 0
    window.native.on('window://closing', () => {
      window.closings++
      window.native.call('window_restore') // as a further start does
    })
  })
  await app.call('window_close')
  await until('the closing', () => app.inPage(() => window.closings))
  await until('the window', app.isShown)
  await new Promise((passed) => setTimeout(passed, 2100)) // as long as it waits for a page that hangs
  assert.ok(await app.isShown())
  assert.equal(await app.inPage(() => window.closings), 1)
})

test('a launcher that is ended before its page has loaded does not come back for what its start asked for', async (t) => {
  const desktop = await startDesktop(t)
  for (const wish of [['go', 'settings'], ['vornick://install?pack_url=https%3A%2F%2Fexample.org%2Fpack.toml']]) {
    const launcher = desktop.spawn(binary, wish)
    await until('the window', desktop.isShown)
    launcher.kill('SIGTERM')
    await until(`its end after ${wish}`, () => launcher.exitCode !== null)
    assert.equal(launcher.exitCode, 0)
  }
})

/** A launcher with an instance whose world takes minutes to pack. */
async function startWithWorld(t, options) {
  const app = await startLauncher(t, { manager: true, services: await startServices(t), ...options })
  await app.call('add_offline_account', { username: 'Juniper' })
  const { id } = await app.call('create_custom_instance', { name: 'Harbour', minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: '' })
  await app.reload()
  const world = path.join(app.data, 'instances', id, 'minecraft/saves/World')
  fs.mkdirSync(world, { recursive: true })
  fs.writeFileSync(path.join(world, 'level.dat'), '')
  fs.writeFileSync(path.join(world, 'region'), '')
  fs.truncateSync(path.join(world, 'region'), 2 ** 40)
  const backUp = () => app.inPage((id) => void window.native.call('backup_world', { instanceId: id, world: 'World' }).catch(() => {}), id)
  return { app, id, backUp, launcher: await app.launcherId() }
}

test('who closes the launcher during a backup is asked first', async (t) => {
  const { app, backUp, launcher } = await startWithWorld(t)
  await backUp()
  await app.click('header [aria-label=Close]')
  await app.waitFor('[role=dialog]', 'A world of Harbour is being backed up or exported.')
  await app.screenshot('ends-question.png')
  await app.use('Keep open')
  await app.waitUntilGone('[role=dialog]')
  assert.ok(await app.isShown())
  await app.inPage(() => {
    void window.native.call('window_close', {})
    for (const end = Date.now() + 3000; Date.now() < end; ); // a busy page asks late
  })
  await app.waitFor('[role=dialog]')
  await app.use('Close anyway').catch(() => {}) // it may be gone before the click has ended
  await until('its end', () => !fs.existsSync(`/proc/${launcher}/exe`))
})

test('a launcher whose page hangs during a backup ends, however often its window is closed', async (t) => {
  const { app, backUp, launcher } = await startWithWorld(t)
  await backUp()
  await app.inPage(() => void setTimeout(() => { for (;;); }))
  await until('its end', async () => {
    await app.run('xdotool', ['key', 'alt+F4'])
    return !fs.existsSync(`/proc/${launcher}/exe`)
  })
})

test('a launcher that quits when a game starts tells of one that fails, and first ends its work, unless it is wanted again', async (t) => {
  const files = { 'VornickLauncher/settings.json': JSON.stringify({ launch_behavior: 'quit' }) }
  const { app, id, backUp, launcher } = await startWithWorld(t, { files, env: { JAVA_TOOL_OPTIONS: '-Dgame.stays=true' } })
  const playMeanwhile = async () => {
    await backUp()
    await app.call('launch', { instanceId: id })
    await until('the window to go', async () => !(await app.isShown()))
  }
  const endBackup = () => app.call('cancel_op', { instanceId: `world:${id}:World` })
  await app.call('update_instance', { id, changes: { extra_jvm_args: ['-XX:+Nonsense'] } })
  await app.call('launch', { instanceId: id })
  await app.waitFor('[role=dialog]', 'Crashed')
  await until('the window', app.isShown)
  await app.call('update_instance', { id, changes: { extra_jvm_args: [] } })

  await playMeanwhile()
  await app.call('window_restore')
  await endBackup()
  await new Promise((passed) => setTimeout(passed, 2500))
  assert.ok(await app.isShown())
  await app.call('stop', { instanceId: id })
  await until('the end of the game', async () => (await app.call('get_running')).length === 0)

  await playMeanwhile()
  await endBackup()
  await app.call('window_close_after_work', { seconds: 0 }) // this game does not fail any more
  await until('its end', () => !fs.existsSync(`/proc/${launcher}/exe`))
  const output = path.join(app.data, 'instances', id, 'minecraft/logs/game_output.log')
  assert.doesNotMatch(fs.readFileSync(output, 'utf8'), /saved/)
})

test('damaged settings and accounts are named, and set aside by the next change', async (t) => {
  const names = ['settings.json', 'accounts.json']
  const files = Object.fromEntries(names.map((name) => [`VornickLauncher/${name}`, '{']))
  const app = await startLauncher(t, { files })
  for (const name of names) await app.waitFor('[role=alert]', path.join(app.data, name))
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.call('set_active_instance', { instanceId: 'a' })
  for (const name of names) assert.equal(fs.readFileSync(path.join(app.data, `${name}.damaged`), 'utf8'), '{')
})

test('a second launcher on the same data folder, in another session, says that it cannot start', async (t) => {
  const app = await startLauncher(t)
  await app.waitFor('main')
  const session = await startDesktop(t, { env: { XDG_DATA_HOME: app.env.XDG_DATA_HOME } })
  const second = session.spawn(binary)
  const messages = async () => (await session.run('xdotool', ['search', '--onlyvisible', '--name', '^Vornick Launcher$'])).out.trim()
  const message = await until('the message', messages)
  assert.match(session.log(), /^It is already running, in another session, with the data folder/m)
  assert.equal((await session.run(binary)).code, 101, 'a further start')
  assert.equal(await messages(), message, 'there is no second window')
  await session.run('xdotool', ['windowfocus', '--sync', message, 'key', 'Return'])
  await until('its end', () => second.exitCode !== null)
  assert.equal(second.exitCode, 101)
})

test('the first installation of a pack goes on after the window was closed', async (t) => {
  const asked = []
  const mods = { '/lamps.jar': 'lamps', '/rain.jar': 'rain' }
  let late = new Set(['/rain.jar'])
  const server = http.createServer(({ url }, reply) => {
    asked.push(url)
    if (!late.has(url)) reply.end(mods[url])
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => server.close().closeAllConnections())

  const desktop = await startDesktop(t, { services: await startServices(t) })
  const files = Object.entries(mods).map(([url, text]) => ({
    path: `mods${url}`,
    hashes: { sha1: createHash('sha1').update(text).digest('hex'), sha512: createHash('sha512').update(text).digest('hex') },
    downloads: [`http://127.0.0.1:${server.address().port}${url}`],
    fileSize: text.length,
  }))
  const index = { formatVersion: 1, game: 'minecraft', versionId: '1', name: 'Valley', files, dependencies: { minecraft: '1.20.1' } }
  fs.writeFileSync(path.join(desktop.home, 'modrinth.index.json'), JSON.stringify(index))
  const pack = path.join(desktop.home, 'Valley.mrpack')
  const zip = ['-m', 'zipfile', '-c', pack, 'modrinth.index.json']
  assert.equal((await desktop.run('/usr/bin/python3', zip, { cwd: desktop.home })).code, 0)

  const app = await startLauncher(t, { desktop })
  await app.call('add_offline_account', { username: 'Juniper' })
  await app.call('install_modpack_file', { filePath: pack, source: 'modrinth', name: '' })
  const staged = path.join(app.data, 'instances/valley/installing')
  await until('the first mod', () => asked.includes('/rain.jar') && ifThere(() => fs.readdirSync(staged))?.length)
  await app.call('window_close')
  await app.waitFor('[role=dialog]', 'A modpack is being installed.')
  await app.use('Close anyway').catch(() => {}) // it may be gone before the click has ended
  await until('the end of the launcher', () => app.address().then(() => false, () => true))
  fs.rmSync(pack)

  late = new Set()
  asked.length = 0
  const next = await startLauncher(t, { desktop })
  await next.waitFor('main h1', 'Valley')
  await next.click('main button', 'INSTALL')
  const folder = path.join(app.data, 'instances/valley/minecraft/mods')
  await until('the mods', () => ifThere(() => fs.readdirSync(folder))?.length === 2)
  assert.deepEqual(asked, ['/rain.jar'])
})
