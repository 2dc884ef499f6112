// The window: what it does for the page, and what it keeps the page from doing.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { dropFiles, startLauncher, until } from './launcher.mjs'

const pixel = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')

test('no link, form, redirect or frame takes the window off its page', async (t) => {
  const visits = []
  const server = http.createServer((request, response) => {
    visits.push(request.url)
    if (request.url === '/away') response.writeHead(302, { location: '/there' }).end()
    else response.setHeader('content-type', 'text/html').end('elsewhere')
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => server.close())
  const site = `http://127.0.0.1:${server.address().port}`
  const page = 'VornickLauncher/instances/a/page.png'
  const app = await startLauncher(t, { files: { [page]: '<svg xmlns="http://www.w3.org/2000/svg"/>' } })
  await app.waitFor('main')

  const attempts = {
    link: `<a href="${site}/link">go</a>`,
    'new window': `<a href="${site}/window" target="_blank">go</a>`,
    redirect: `<a href="${site}/away">go</a>`,
    form: `<form action="${site}/form"><button>go</button></form>`,
    'form with a body': `<form method="post" action="${site}/post"><button>go</button></form>`,
    download: `<a href="${site}/download" download>go</a>`,
    'file of an instance': `<a href="/local${app.env.XDG_DATA_HOME}/${page}">go</a>`,
    'file of the page': '<a href="/Vornick-logo.png">go</a>',
    'local file': '<a href="file:///etc/passwd">go</a>',
    'script address': '<a href="javascript:document.title=\'gone\'">go</a>',
  }
  await app.inPage(() => (window.stays = true))
  for (const [name, html] of Object.entries(attempts)) {
    await app.inPage((html) => {
      const box = document.createElement('div')
      box.innerHTML = html
      document.querySelector('main').append(box)
      box.querySelector('a, button').click()
      box.remove()
    }, html)
    assert.equal(await app.address(), 'page://launcher/', name)
  }
  await app.inPage((site) => {
    document.body.insertAdjacentHTML('beforeend', `<iframe src="${site}/frame"></iframe><meta http-equiv="refresh" content="0; url=${site}/refresh">`)
    window.open(`${site}/open`)
    location.href = `${site}/script`
  }, site)

  // A link to the page itself works, and is decided on after all others.
  await app.inPage(() => (location.hash = 'here'))
  await until('the last address', async () => (await app.address()) === 'page://launcher/#here')
  assert.equal(await app.inPage(() => window.stays && document.title), 'Vornick Launcher')
  assert.equal(await app.call('app_version'), '0.7.0')
  assert.deepEqual(visits, [])
})

test('the page loads its own files and images from the launcher folders, nothing else', async (t) => {
  const files = { 'VornickLauncher/image-cache/a b.img': pixel, 'VornickLauncher/instances/a/note.txt': 'text', 'VornickLauncher/settings.json': '{}', 'other.png': pixel }
  const app = await startLauncher(t, { files })
  const load = (address) => app.inPage((address) => fetch(address).then((r) => r.headers.get('content-type'), () => null), address)
  const local = (name) => `/local${app.env.XDG_DATA_HOME}/${encodeURI(name)}`
  assert.equal(await load(local('VornickLauncher/image-cache/a b.img')), 'image/png')
  assert.equal(await load(local('VornickLauncher/instances/a/note.txt')), null)
  assert.equal(await load(local('VornickLauncher/settings.json')), null)
  assert.equal(await load(local('other.png')), null)
  assert.equal(await load(local('VornickLauncher/instances/..%2f..%2fother.png')), null)
  const inData = (name) => path.join(app.data, name)
  fs.symlinkSync(path.join(app.env.XDG_DATA_HOME, 'other.png'), inData('instances/a/link.png'))
  fs.mkdirSync(inData('elsewhere'))
  fs.renameSync(inData('image-cache/a b.img'), inData('elsewhere/icon.png'))
  fs.symlinkSync(inData('elsewhere'), inData('instances/moved')) // as a player may move an instance to another disk
  assert.equal(await load(local('VornickLauncher/instances/a/link.png')), null)
  assert.equal(await load(local('VornickLauncher/instances/moved/icon.png')), 'image/png')
  assert.equal(await load('/index.html'), 'text/html')
  assert.equal(await load('/missing'), null)
  assert.equal(await load('https://example.org/'), null)
  const script = (text) => app.inPage((text) => {
    const element = document.createElement('script')
    element.textContent = text
    document.head.append(element)
    return window.ran ?? null
  }, text)
  assert.equal(await script('window.ran = true'), null)
  assert.match(await app.inPage(async () => (await fetch('/')).headers.get('content-security-policy')), /form-action 'none'; .*script-src 'self' 'sha256-[\w+/]{43}='/)
})

test('pictures from outside are raster ones, wherever they come from', async (t) => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
  const pictures = { '/a.png': pixel, '/later.png': pixel, '/b.png': drawing, '/c.svg': drawing }
  const server = http.createServer(({ url }, reply) => reply.writeHead(pictures[url] ? 200 : 404, { 'content-type': 'image/svg+xml' }).end(pictures[url]))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => server.close().closeAllConnections())
  const app = await startLauncher(t, { files: { 'VornickLauncher/instances/a/branding/icon-1.png': drawing } })
  const address = `http://127.0.0.1:${server.address().port}`
  const widthOf = (source) => app.inPage(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode().catch(() => {})
    return image.naturalWidth
  }, source)
  const web = (name) => `/web/${encodeURIComponent(address + name)}`
  assert.equal(await widthOf(web('/a.png')), 1)
  assert.equal(await widthOf(web('/b.png')), 0)
  assert.equal(await widthOf(web('/c.svg')), 0)
  assert.equal(await widthOf(web('/missing')), 0)
  assert.equal(await widthOf(`${address}/a.png`), 0, 'nothing goes past the launcher')
  assert.equal(await widthOf(`/web/${encodeURIComponent('file:///etc/passwd')}`), 0)
  assert.equal(await widthOf(`/local${app.data}/instances/a/branding/icon-1.png`), 0)

  const silent = http.createServer(() => {})
  await once(silent.listen(0, '127.0.0.1'), 'listening')
  t.after(() => silent.close().closeAllConnections())
  const asked = once(silent, 'request')
  await app.inPage((address) => {
    for (let i = 0; i < 30; i++) new Image().src = `/web/${encodeURIComponent(`${address}/${i}`)}`
  }, `http://127.0.0.1:${silent.address().port}`)
  await asked
  assert.equal(await widthOf(web('/later.png')), 1, 'a server that does not answer holds up nobody else')
})

test('the page minimises, maximises and moves its window', async (t) => {
  const app = await startLauncher(t, { manager: true })
  await app.waitFor('main')
  const [window] = (await app.run('xdotool', ['search', '--onlyvisible', '--name', '^Vornick Launcher$'])).out.split('\n')
  const size = () => app.inPage(() => [innerWidth, innerHeight])
  const state = async () => (await app.run('xprop', ['-id', window, 'WM_STATE'])).out
  assert.deepEqual(await size(), [1200, 780])
  await app.inPage(() => window.native.on('window://resized', (maximized) => (window.told = maximized)))

  await app.call('window_toggle_maximized')
  await until('the large window', async () => (await size())[0] > 1500 && (await app.inPage(() => window.told)) === true)
  assert.equal(await app.call('window_is_maximized'), true)
  await app.call('window_toggle_maximized')
  await until('the old size', async () => (await size())[0] === 1200)

  await app.call('window_minimize')
  await until('an icon', async () => /Iconic/.test(await state()))
  await app.call('window_restore')
  await until('the window', async () => /Normal/.test(await state()))

  await app.run('xdotool', ['windowsize', '--sync', window, '300', '300'])
  await until('the smallest size', async () => String(await size()) === '1000,640')
})

test('under Wayland, the window fills a screen that is too small for it, and comes back from where it was left', async (t) => {
  const app = await startLauncher(t, { wayland: true })
  await app.waitFor('main')
  assert.equal(await app.call('window_is_maximized'), true)
  assert.equal(await app.inPage(() => innerWidth), 960)
  const hasFocus = () => app.inPage(() => document.hasFocus())
  await until('the focus', hasFocus)
  await app.call('window_minimize')
  await until('the window to go', async () => !(await hasFocus()))
  await app.call('window_restore')
  await until('the window', hasFocus)

  app.spawn('weston-terminal')
  await until('another window in front', async () => !(await hasFocus()))
  await app.startAgain()
  await until('the window in front', hasFocus)
})

test('files dropped on the window reach the page as files', async (t) => {
  const app = await startLauncher(t, { manager: true })
  await app.waitFor('main')
  await app.inPage(() => {
    const box = document.createElement('div')
    box.style = 'position: fixed; inset: 0; z-index: 9999'
    box.ondragover = (event) => event.preventDefault()
    box.ondrop = async (event) => {
      event.preventDefault()
      window.dropped = await Promise.all([...event.dataTransfer.files].map(async (file) => [file.name, file.path, await file.text()]))
    }
    document.querySelector('main').append(box)
  })
  const paths = ['Mein Päckchen.mrpack', 'b.png'].map((name) => path.join(app.home, name))
  paths.forEach((file, n) => fs.writeFileSync(file, `file ${n}`))
  await dropFiles(app, paths)
  const dropped = await until('the drop', () => app.inPage(() => window.dropped))
  // Packs come by their path alone.
  assert.deepEqual(dropped, [['Mein Päckchen.mrpack', paths[0], ''], ['b.png', paths[1], 'file 1']])
  assert.equal(await app.address(), 'page://launcher/')
})

test('the page may open addresses of the web, mail and telephone, nothing else', async (t) => {
  const app = await startLauncher(t)
  await assert.rejects(app.call('open_url', { url: 'https://example.org/' }), /Failed to execute/)
  const opened = app.catchOpened()
  for (const url of ['file:///etc/passwd', 'vornick://install', '/etc/passwd', 'javascript:1', ''])
    await assert.rejects(app.call('open_url', { url }), { message: `not allowed to open this address: ${url}` })
  await app.call('open_url', { url: 'https://example.org/a?b=c' })
  await app.call('open_url', { url: 'mailto:a@example.org' })
  await until('both addresses', () => opened().trim().split('\n').sort().join(' ') === 'https://example.org/a?b=c mailto:a@example.org')
})
