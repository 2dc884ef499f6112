// Starts beside a running launcher, and what they ask of it.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { test } from 'node:test'
import { binary, startDesktop, startLauncher, until } from './launcher.mjs'

const numbers = [...Array(9).keys()]

test('help and version need no display, a window does', async (t) => {
  const desktop = await startDesktop(t)
  const env = { ...desktop.env, DISPLAY: '', WAYLAND_DISPLAY: '', DBUS_SESSION_BUS_ADDRESS: '' }
  assert.deepEqual(await desktop.run(binary, ['-V', 'more'], { env }), { code: 0, out: 'Vornick Launcher 0.7.0\n' })
  const help = await desktop.run(binary, ['help', 'world'], { env })
  assert.match(help.out, /^Vornick Launcher - command-line interface\n\nUSAGE:\n[^]*any time\.\n$/)
  assert.equal((await desktop.run(binary, ['--HELP'], { env })).code, 101)
  assert.match(desktop.log(), /error while building Vornick Launcher: /)
  assert.ok(!fs.existsSync(desktop.data))
})

test('a start without a data folder says why it fails', async (t) => {
  const desktop = await startDesktop(t)
  fs.writeFileSync(desktop.env.XDG_DATA_HOME, 'a file in its place')
  const start = desktop.spawn(binary)
  const message = await until('the message', async () => (await desktop.run('xdotool', ['search', '--onlyvisible', '--name', '^Vornick Launcher$'])).out.trim())
  await desktop.run('xdotool', ['windowfocus', '--sync', message, 'key', 'Return'])
  await until('its end', () => start.exitCode !== null)
  assert.equal(start.exitCode, 101)
  assert.match(desktop.log(), /^init launcher: i\/o error on .*: Not a directory$/m)
})

test('nine starts at once hand all their input to the running window', async (t) => {
  const app = await startLauncher(t)
  await app.waitFor('main')
  await app.inPage(() => {
    window.got = []
    window.native.on('cli://command', (line) => window.got.push(line))
    window.native.on('packwiz://open', (file) => window.got.push(file))
  })
  const team = path.join(app.home, 'Team.packwiz')
  fs.writeFileSync(team, '')
  // GTK has options of these names.
  const options = ['instance', 'set', 'a', 'jvm', '--name=x', '--class', 'y', '--sync']
  const inputs = numbers.map((n) => (n === 2 ? options : n === 0 ? ['Team.packwiz'] : n === 1 ? ['vornick://install?url=a%20b'] : ['go', `${n}`]))
  const ends = await Promise.all(inputs.map((input) => app.startAgain(input, { cwd: app.home })))
  assert.deepEqual(ends, numbers.map(() => ({ code: 0, out: '' })))

  const wanted = [team, 'vornick://install?url=a%20b', options.join(' '), ...numbers.slice(3).map((n) => `go ${n}`)]
  const got = await until('the inputs', async () => {
    const inputs = await app.inPage(() => window.got)
    return inputs.length >= wanted.length && inputs
  })
  assert.deepEqual(got.sort(), wanted.sort())
})

test('of ten starts at once one shows the window, and the page gets what came before it listened', async (t) => {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'vornick-starts-'))
  t.after(() => fs.rmSync(folder, { recursive: true }))
  const program = path.join(folder, 'start-ten')
  const ends = path.join(folder, 'ends')
  const start = `'${binary}' "$@" instance set castle-$n name "Wish $n"; echo $? >> '${ends}'`
  fs.writeFileSync(program, `#!/bin/sh\nfor n in $(seq 10); do { ${start}; } & done\nwait\n`, { mode: 0o755 })
  const castle = (n) => {
    const record = { id: `castle-${n}`, name: `Castle ${n}`, minecraft_version: '1.20.1', loader: 'vanilla', loader_version: { channel: 'stable' }, created_at: '2026-03-02T18:20:00Z' }
    return [`VornickLauncher/instances/castle-${n}/instance.json`, JSON.stringify(record)]
  }

  const app = await startLauncher(t, { program, files: Object.fromEntries([...numbers, 9].map((n) => castle(n + 1))) })
  await until('ten wishes', async () => (await app.call('get_instances')).filter(({ name }) => name.startsWith('Wish ')).length === 10)
  await until('the end of nine', () => fs.existsSync(ends) && fs.readFileSync(ends, 'utf8') === '0\n'.repeat(9))
  const windows = await app.run('xdotool', ['search', '--onlyvisible', '--name', '^Vornick Launcher$'])
  assert.equal(windows.out.trim().split('\n').length, 1)
})

/** Runs in the launcher's place, and ends as soon as a start asks it this. */
const leaving = `
import os, sys
from gi.repository import Gio
running = Gio.Application(application_id='org.vornick.Launcher', flags=Gio.ApplicationFlags.HANDLES_COMMAND_LINE)
running.register()
running.hold()
running.get_dbus_connection().add_filter(lambda _, message, incoming: os._exit(0) if incoming and message.get_member() == sys.argv[1] else message)
print('ready', flush=True)
running.run()`

test('a start opens its own window when the running launcher ends in the middle of it', async (t) => {
  for (const question of ['DescribeAll', 'CommandLine']) {
    const desktop = await startDesktop(t)
    const running = desktop.spawn('/usr/bin/python3', ['-c', leaving, question], { stdio: ['ignore', 'pipe', 'inherit'] })
    await once(running.stdout, 'data')
    desktop.spawn(binary)
    await until(`the window after ${question}`, desktop.isShown)
    assert.equal(running.exitCode, 0)
  }
})

test('without a session bus there is a window all the same, and closing it ends the launcher', async (t) => {
  const settings = JSON.stringify({ close_to_tray: true })
  const desktop = await startDesktop(t, { bus: false, files: { 'VornickLauncher/settings.json': settings } })
  const loop = path.join(desktop.env.XDG_RUNTIME_DIR, 'bus')
  fs.symlinkSync(loop, loop) // fails whoever looks there, as another user's folder does
  for (const address of [desktop.env.DBUS_SESSION_BUS_ADDRESS, undefined]) {
    desktop.env.DBUS_SESSION_BUS_ADDRESS = address
    const app = await startLauncher(t, { desktop })
    await app.waitFor('main')
    assert.equal((await app.call('get_settings')).close_to_tray, true)
    await app.quit()
  }
})

test('a restart shows a new window, also of a newer launcher, and asks nothing of it', async (t) => {
  const desktop = await startDesktop(t)
  const program = path.join(desktop.home, 'Vornick')
  fs.copyFileSync(binary, program)
  const app = await startLauncher(t, { desktop, program, args: ['go', 'settings'] })
  await app.waitFor('main')
  const owner = async () => {
    const bus = ['--dest', 'org.freedesktop.DBus', '--object-path', '/org/freedesktop/DBus']
    return (await app.run('gdbus', ['call', '--session', ...bus, '--method', 'org.freedesktop.DBus.GetNameOwner', 'org.vornick.Launcher'])).out
  }
  const old = await owner()
  fs.rmSync(program)
  fs.copyFileSync(binary, program)
  await app.startAgain(['app', 'restart'])
  await until('another launcher', async () => ![old, ''].includes(await owner()))
  const process = await app.launcherId()
  assert.equal(fs.readFileSync(`/proc/${process}/cmdline`, 'utf8'), `${program}\0--automation\0`)
  assert.equal(fs.readlinkSync(`/proc/${process}/exe`), program)
})

test('the page keeps its storage, and links open in this launcher', async (t) => {
  const desktop = await startDesktop(t)
  const first = await startLauncher(t, { desktop })
  await first.inPage(() => localStorage.setItem('xqv', 'kept'))
  await first.quit()
  const second = await startLauncher(t, { desktop })
  assert.equal(await second.inPage(() => localStorage.getItem('xqv')), 'kept')

  await second.inPage(() => window.native.on('cli://command', (line) => (window.got = line)))
  await until('the handler of links', async () => /org.vornick/.test((await desktop.run('gio', ['mime', 'x-scheme-handler/vornick'])).out))
  await desktop.run('gio', ['open', 'vornick://install?url=a%20b'], { env: { ...desktop.env, GIO_LAUNCH_DESKTOP: undefined } })
  assert.equal(await until('the link', () => second.inPage(() => window.got)), 'vornick://install?url=a%20b')
})
