// Drives the real launcher, in a display, a D-Bus session and a home folder of its own:
//
//   import { startLauncher } from './launcher.mjs'
//   test('a world can be backed up', async (t) => {
//     const app = await startLauncher(t, { services: { modrinth: stub.url }, files: { 'VornickLauncher/...': '...' } })
//     await app.click('button.back-up')                 // each waits until the page has such an element
//     await app.type('input[name=title]', 'My world')
//     await app.waitFor('[role=status]', 'Saved')       // an element with this text in it
//     const worlds = await app.call('list_worlds', { instanceId: 'a' })
//     await app.screenshot('worlds.png')                // look at it
//   })
//
// Run it with `./test window`, or after a build with `node --test testing/window`. VORNICK_BINARY names another
// executable. Everything that was started ends with the test; a failed test prints what the launcher said.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../..', import.meta.url))
export const binary = process.env.VORNICK_BINARY ?? path.join(root, 'build/desktop/Vornick')
// The driver alone leaves an element at the very edge, where it may be cut off.
const scrollThere = `const { top, bottom } = arguments[0].getBoundingClientRect()
  const list = arguments[0].closest('main')?.getBoundingClientRect()
  if (list && (top < list.top || bottom > list.bottom)) arguments[0].scrollIntoView({ block: 'center' })`
const patience = 60000 // milliseconds until a wait has failed

/** Tries until the result is neither false nor nothing. */
export async function until(what, attempt, limit = patience) {
  for (const end = Date.now() + limit; ; await sleep(30)) {
    const result = await attempt()
    if (result) return result
    if (Date.now() > end) throw new Error(`waited in vain for ${what}`)
  }
}

/**
 * A display, a D-Bus session and a home folder, without the launcher.
 * @param options.services  entries that take the place of those in services.json
 * @param options.files     files below the data home, by path
 * @param options.manager   start a window manager: maximising and minimising need one
 * @param options.wayland   a small Wayland screen, 960 x 540, in which the launcher then opens
 * @param options.bus       false for a session without D-Bus
 */
export async function startDesktop(t, { services = {}, files = {}, manager = false, wayland = false, bus = true, env = {} } = {}) {
  const home = fs.mkdtempSync(path.join(os.tmpdir(), 'vornick window größe 日本 '))
  const runtime = fs.mkdtempSync(path.join(os.tmpdir(), 'vornick-run-')) // WebKit's sandbox needs a plain name here
  const log = path.join(home, 'log')
  const output = fs.openSync(log, 'a')
  const started = []
  t.after(async () => {
    for (const child of started.reverse()) {
      if (child.exitCode !== null || child.signalCode !== null) continue
      const ended = once(child, 'exit')
      process.kill(-child.pid, 'SIGKILL')
      await ended
    }
    for (const id of fs.readdirSync('/proc').filter(Number)) {
      try {
        // A game outlives its launcher, and is known by its home.
        if (fs.readFileSync(`/proc/${id}/environ`, 'utf8').split('\0').includes(`HOME=${home}`)) process.kill(id, 'SIGKILL')
      } catch {} // it has ended by itself
    }
    fs.closeSync(output)
    if (!t.passed) console.error(fs.readFileSync(log, 'utf8'))
    spawnSync('fusermount', ['-uzq', path.join(runtime, 'doc')]) // a desktop's portal leaves its documents mounted there
    for (const folder of [home, runtime]) fs.rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  })

  // Whatever a test clicks on, no program of this computer opens it: `opener` would, but is there only once a test asks.
  const opener = path.join(home, 'opener')
  const types = ['x-scheme-handler/http', 'x-scheme-handler/https', 'x-scheme-handler/mailto', 'inode/directory']
  const own = {
    'config/mimeapps.list': ['[Default Applications]', ...types.map((type) => `${type}=opener.desktop`)],
    'share/applications/opener.desktop': ['[Desktop Entry]', 'Type=Application', 'Name=Opener', 'Exec=true %u'],
    'bin/xdg-open': ['#!/bin/sh'],
  }
  for (const [name, lines] of Object.entries(own)) {
    fs.mkdirSync(path.dirname(path.join(home, name)), { recursive: true })
    fs.writeFileSync(path.join(home, name), lines.join('\n'), { mode: 0o755 })
  }

  const desktop = {
    home,
    data: path.join(home, 'data/VornickLauncher'),
    env: {
      ...process.env,
      HOME: home,
      XDG_DATA_HOME: path.join(home, 'data'),
      XDG_CACHE_HOME: path.join(home, 'cache'),
      XDG_CONFIG_HOME: path.join(home, 'config'),
      XDG_DATA_DIRS: [path.join(home, 'share'), process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share'].join(':'),
      GIO_LAUNCH_DESKTOP: opener,
      PATH: [path.join(home, 'bin'), process.env.PATH].join(':'),
      XDG_RUNTIME_DIR: runtime,
      VORNICK_SERVICES: path.join(home, 'services.json'),
      NO_AT_BRIDGE: '1',
      ...(services.certificate && { SSL_CERT_FILE: services.certificate }),
      ...env,
    },
    log: () => fs.readFileSync(log, 'utf8'),
    /** Lets the launcher open addresses and folders, which else fails. Answers a function that tells them, one a line. */
    catchOpened() {
      const list = path.join(home, 'opened')
      fs.writeFileSync(list, '')
      fs.writeFileSync(opener, `#!/bin/sh\necho "$2" >> '${list}'\n`, { mode: 0o755 })
      return () => fs.readFileSync(list, 'utf8')
    },
    /** Starts a program that ends with the test, in a process group of its own. */
    spawn(program, args = [], options = {}) {
      const child = spawn(program, args, { env: desktop.env, detached: true, stdio: ['ignore', output, output], ...options })
      started.push(child)
      return child
    },
    /** Runs a program to its end and answers its exit code and output. */
    async run(program, args = [], options = {}) {
      const child = desktop.spawn(program, args, { stdio: ['ignore', 'pipe', output], ...options })
      let out = ''
      child.stdout.on('data', (text) => (out += text))
      const [code] = await once(child, 'close')
      return { code, out }
    },
    /** The id of the launcher's process. */
    async launcherId() {
      const bus = ['--dest', 'org.freedesktop.DBus', '--object-path', '/org/freedesktop/DBus']
      const method = ['--method', 'org.freedesktop.DBus.GetConnectionUnixProcessID', 'org.vornick.Launcher']
      return Number((await desktop.run('gdbus', ['call', '--session', ...bus, ...method])).out.match(/uint32 (\d+)/)?.[1])
    },
    /** Whether the launcher's window, or a message of its own, is in sight. */
    isShown: async () => (await desktop.run('xdotool', ['search', '--onlyvisible', '--name', '^Vornick Launcher$'])).out !== '',
  }

  const known = JSON.parse(fs.readFileSync(path.join(root, 'services.json'), 'utf8'))
  fs.writeFileSync(desktop.env.VORNICK_SERVICES, JSON.stringify({ ...known, ...services }))
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(desktop.env.XDG_DATA_HOME, name)
    fs.mkdirSync(path.dirname(file), { recursive: true })
    fs.writeFileSync(file, content)
  }

  // Each prints one line once it is ready.
  const firstLine = async (child) => (await once(child.stdio[3], 'data')).toString().trim()
  const pipe = { stdio: ['ignore', output, output, 'pipe'] }
  const screen = ['-displayfd', '3', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset']
  desktop.env.DISPLAY = ':' + (await firstLine(desktop.spawn('Xvfb', screen, pipe)))
  const session = ['--session', '--nofork', '--nopidfile', '--print-address=3']
  desktop.env.DBUS_SESSION_BUS_ADDRESS = bus ? await firstLine(desktop.spawn('dbus-daemon', session, pipe)) : 'unix:path=/none'
  if (manager) {
    desktop.spawn('openbox')
    await until('the window manager', async () => /window id/.test((await desktop.run('xprop', ['-root', '_NET_SUPPORTING_WM_CHECK'])).out))
  }
  if (wayland) {
    desktop.spawn('weston', ['--backend=x11-backend.so', '--width=960', '--height=540', '--socket=wayland-test', '--idle-time=0'])
    await until('the Wayland screen', () => fs.existsSync(path.join(runtime, 'wayland-test')))
    desktop.env.WAYLAND_DISPLAY = 'wayland-test'
  }
  return desktop
}

/**
 * Starts the stand-in for the remote services and answers its addresses, for the option `services`. With `https` they
 * are spoken to as the real ones are, by HTTP/2.
 */
export async function startServices(t, { https = false } = {}) {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'vornick-services-'))
  const services = path.join(folder, 'services.json')
  const server = spawn(path.join(path.dirname(binary), '../testing/standin'), [folder, services, ...(https ? ['https'] : [])], { stdio: ['pipe', 'pipe', 'inherit'] })
  t.after(async () => {
    server.stdin.end()
    if (server.exitCode === null) await once(server, 'exit')
    fs.rmSync(folder, { recursive: true })
  })
  await once(server.stdout, 'data')
  return JSON.parse(fs.readFileSync(services, 'utf8'))
}

/**
 * Lets what the stand-in answers at a path, or with "*" at all that begin so, come late { delay: 5000 }, in part
 * { cut_at: 100 }, or never { hang: true }. {} ends it.
 */
export async function disturb(services, path, trouble) {
  await fetch(`${services['stand-in']}/disturb`, { method: 'POST', body: JSON.stringify({ path, ...trouble }) })
}

let ports = process.pid * 16

/**
 * Below those that the system gives to whoever asks for any, who might have it before the driver. Above 10080: `fetch`
 * refuses that one.
 */
async function freePort() {
  const port = 11000 + (ports++ % 20000)
  const server = net.createServer().listen(port, '127.0.0.1')
  const isFree = await once(server, 'listening').then(() => true, () => false)
  await new Promise((closed) => server.close(closed))
  return isFree ? port : freePort()
}

/** In the page: the control in use that goes by this name; with `focused` only if it has the focus. */
export function findControl(name, focused) {
  const names = (one) => [one.ariaLabel, one.textContent.trim(), one.placeholder, document.getElementById(one.getAttribute('aria-labelledby'))?.textContent, one.labels?.[0]?.textContent.trim()]
  const controls = focused ? [document.activeElement] : [...document.querySelectorAll('button, input')]
  const found = controls.find((one) => !one.closest('[inert]') && !one.disabled && names(one).includes(name))
  document.querySelector('[data-found]')?.removeAttribute('data-found')
  found?.setAttribute('data-found', '')
  return found !== undefined
}

/** In the page: whether it welcomes the player, who is new to it. */
async function isNewcomer() {
  if (localStorage.getItem('xqv-onboarded')) return false
  const [{ accounts }, instances] = await Promise.all(['get_accounts', 'get_instances'].map((name) => window.native.call(name, {})))
  return accounts.length + instances.length === 0
}

/**
 * Starts the launcher and answers the means to use it, besides those of its desktop. `args` are its arguments;
 * `program` is a script that starts it in the launcher's place, `desktop` one that a launcher has used before.
 * With `welcome` a new player is left at the welcome, which is otherwise passed by.
 */
export async function startLauncher(t, { args = [], program = binary, desktop, welcome = false, ...options } = {}) {
  desktop ??= await startDesktop(t, options)
  const port = await freePort()
  desktop.spawn('WebKitWebDriver', [`--port=${port}`])

  async function request(method, address, body) {
    const answer = await fetch(`http://127.0.0.1:${port}${address}`, {
      method,
      headers: { 'Content-Type': 'application/json' }, // newer drivers refuse others
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(2 * patience),
    })
    const { value } = await answer.json()
    if (value?.error) throw Object.assign(new Error(`${value.error}: ${value.message}`), { kind: value.error })
    return value
  }
  await until('the driver', () => request('GET', '/status').catch(() => null))
  const browser = { binary: program, args: ['--automation', ...args] }
  const { sessionId } = await request('POST', '/session', {
    capabilities: { alwaysMatch: { 'webkitgtk:browserOptions': browser } },
  })
  const session = (method, address, body) => request(method, `/session/${sessionId}/${address}`, body)

  const find = async (selector, text = '') => {
    const script = `return [...document.querySelectorAll(arguments[0])].find((e) => e.textContent.includes(arguments[1])) ?? null`
    return session('POST', 'execute/sync', { script, args: [selector, text] }).catch((error) => {
      if (!/stale/.test(error.kind)) throw error // it left the page on its way here
      return null
    })
  }
  const waitFor = (selector, text) => until(`${selector} ${text ?? ''}`, () => find(selector, text))
  const elementPath = async (selector, text) => `element/${Object.values(await waitFor(selector, text))[0]}`
  /** False when something covers the element, or it has left the page. What is out of sight is scrolled to first. */
  const pressOnce = async (element, press) => {
    await session('POST', 'execute/sync', { script: scrollThere, args: [element] }).catch(() => {})
    return press().then(
      () => true,
      (error) => {
        if (!/intercepted|stale|not interactable/.test(error.kind)) throw error
      },
    )
  }
  const clickOnce = (element) => pressOnce(element, () => session('POST', `element/${Object.values(element)[0]}/click`, {}))

  const app = {
    ...desktop,
    waitFor,
    find,
    async waitUntilGone(selector, text) {
      await until(`the end of ${selector} ${text ?? ''}`, async () => !(await find(selector, text)))
    },
    async text(selector) {
      return session('GET', `${await elementPath(selector)}/text`)
    },
    /** Clicks once nothing covers the element; `text` tells elements of one selector apart. */
    async click(selector, text) {
      await until(`a click on ${selector}`, async () => clickOnce(await waitFor(selector, text)))
    },
    async doubleClick(selector, text) {
      const click = [{ type: 'pointerDown', button: 0 }, { type: 'pointerUp', button: 0 }]
      await until(`a double click on ${selector}`, async () => {
        const origin = await waitFor(selector, text)
        const actions = [{ type: 'pointerMove', x: 0, y: 0, origin }, ...click, { type: 'pause', duration: 100 }, ...click]
        return pressOnce(origin, () => session('POST', 'actions', { actions: [{ type: 'pointer', id: 'mouse', actions }] }))
      })
    },
    /** Clicks the control that the user knows by this name. */
    async use(name) {
      await until(name, async () => {
        const element = (await app.inPage(findControl, name, false)) && (await find('[data-found]'))
        return element && clickOnce(element)
      })
    },
    /** Types into a field after what it holds; keys such as Enter are "\uE007". */
    async type(selector, text) {
      await session('POST', `${await elementPath(selector)}/value`, { text })
    },
    async clear(selector) {
      await session('POST', `${await elementPath(selector)}/clear`, {})
    },
    /** Presses keys wherever the focus is, one after another and all held: press('\uE009', 'k') is Ctrl K. */
    async press(...keys) {
      const down = keys.map((value) => ({ type: 'keyDown', value }))
      const up = keys.toReversed().map((value) => ({ type: 'keyUp', value }))
      await session('POST', 'actions', { actions: [{ type: 'key', id: 'keyboard', actions: [...down, ...up] }] })
    },
    /** Runs a function in the page, with arguments that JSON can carry, and answers its result. */
    async inPage(code, ...values) {
      const script = `const done = arguments[1]
        Promise.resolve().then(() => (${code})(...arguments[0])).then((value) => done({ value: value ?? null }), (error) => done({ failure: error?.message ?? String(error) }))`
      const { value, failure } = await session('POST', 'execute/async', { script, args: [values] })
      if (failure !== undefined) throw new Error(failure)
      return value
    },
    /** Calls a native command as the page does; fails with its error text. */
    call: (name, args = {}) => app.inPage((n, a) => window.native.call(n, a), name, args),
    /** Writes a picture of the page into testing/window/screenshots. */
    async screenshot(name) {
      const folder = path.join(root, 'testing/window/screenshots')
      fs.mkdirSync(folder, { recursive: true })
      // The picture is taken with the next change of what is drawn, so there must be one.
      await app.inPage(() => void document.body.animate([{ opacity: 0.999 }, { opacity: 1 }], 3000))
      fs.writeFileSync(path.join(folder, name), Buffer.from(await session('GET', 'screenshot'), 'base64'))
    },
    /** Loads the page anew, and waits until it is no longer the old one that answers. */
    async reload() {
      await app.inPage(() => {
        window.isOld = true
        setTimeout(() => location.reload())
      })
      await until('the new page', () => app.inPage(() => !window.isOld && document.readyState === 'complete').catch(() => false))
    },
    address: () => session('GET', 'url'),
    /** Ends the launcher as the user does. */
    async quit() {
      await app.call('window_close').catch(() => {}) // it may be gone before it answers
      await until('the end of the launcher', () => session('GET', 'url').then(() => false, () => true))
    },
    /** Starts the launcher once more, as a user would beside the running one. */
    startAgain: (again = [], options = {}) => desktop.run(binary, again, options),
  }
  if (!welcome && (await app.inPage(isNewcomer).catch(() => false))) {
    await app.click('[aria-label=Welcome] li:last-child button')
    await app.use('Finish')
    await app.waitUntilGone('[aria-label=Welcome]')
  }
  return app
}

/** Drags files from another window into the middle of the launcher's and lets go. Needs the option `manager`. */
export async function dropFiles(app, files) {
  const script = fileURLToPath(new URL('drag_source.py', import.meta.url))
  const source = app.spawn('/usr/bin/python3', [script, ...files], { stdio: ['ignore', 'pipe', 'inherit'] })
  await once(source.stdout, 'data')
  const pointer = (...args) => app.run('xdotool', args)
  await app.inPage(() => {
    window.draggedOver = false
    // The first ones may come for the window's corner or its frame.
    addEventListener('dragover', ({ target }) => (window.draggedOver ||= target.closest('main > *, [role=dialog]') !== null), { capture: true })
  })
  await pointer('mousemove', '50', '50', 'mousedown', '1')
  let x = 500
  await until('the drag to arrive', async () => {
    await pointer('mousemove', `${(x += 2)}`, '400') // in small steps: the drag begins during one of them
    return app.inPage(() => window.draggedOver)
  })
  await pointer('mouseup', '1')
}
