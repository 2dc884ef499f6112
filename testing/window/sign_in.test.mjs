// Signing in with Microsoft: the whole way through the launcher, and what its second window does on the way.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices, until } from './launcher.mjs'

test('a player signs in, with the code typed by the launcher', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t) })
  assert.deepEqual(await app.call('get_accounts'), { accounts: [], selected: null })
  await app.call('start_microsoft_login')
  const { accounts, selected } = await until('the account', async () => {
    const store = await app.call('get_accounts')
    return store.selected && store
  })
  assert.deepEqual(accounts, [{ id: selected, username: 'PlayerOne', uuid: selected, kind: 'microsoft' }])
  assert.equal(await app.call('account_status', { id: selected }), 'ok')
  await until('the window to close', async () => (await signInWindows(app)) === 0)
  await app.waitFor('button', 'PlayerOne')

  const cookies = path.join(app.env.XDG_CACHE_HOME, 'org.vornick.Launcher/ms-login-webview')
  const mode = (file) => (fs.statSync(file).mode & 0o777).toString(8)
  assert.deepEqual([mode(cookies), mode(path.join(cookies, 'cookies'))], ['700', '600'])
  await app.call('clear_ms_login_cookies')
  assert.ok(!fs.existsSync(cookies))
})

const signInWindows = async (app) =>
  (await app.run('xwininfo', ['-root', '-tree'])).out.split('\n').filter((line) => line.includes('"Sign in to Microsoft"')).length

// Looks at its own window and says what it found.
const page = `<!doctype html><title>Link</title><form method="post" action="/entered">
<input name="otc"><input type="submit"></form>
<script>
const seen = () => ({ native: typeof window.native, handlers: Object.keys(window.webkit?.messageHandlers ?? {}), typed: document.querySelector('input').value })
setTimeout(() => fetch('/seen' + location.pathname, { method: 'POST', body: JSON.stringify(seen()) }), 1500)
</script>`

test('the sign-in window types on the verification page alone, has no bridge, and keeps its own cookies', async (t) => {
  const requests = []
  let refuses = false
  let more = ''
  let cookie = { 'Set-Cookie': 'who=me; Max-Age=9999' }
  const server = http.createServer(async (request, response) => {
    const body = (await request.toArray()).join('')
    requests.push({ path: request.url, body, cookie: request.headers.cookie })
    const answer = (status, type, text) => response.writeHead(status, { 'Content-Type': type, ...cookie }).end(text)
    if (refuses) response.writeHead(500).end()
    else if (request.url.endsWith('/devicecode'))
      answer(200, 'application/json', JSON.stringify({ device_code: 'd', user_code: 'A"\\<1', verification_uri: `${url}/link`, expires_in: 900, interval: 900, message: '' }))
    else answer(200, 'text/html', page + more)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => server.close().closeAllConnections())
  const url = `http://127.0.0.1:${server.address().port}`
  const asked = (address) => until(`a request for ${address}`, () => requests.findLast((request) => request.path === address))

  const app = await startLauncher(t, { services: { 'ms-login': url, 'ms-application-id': 'app' } })
  await app.call('start_microsoft_login')
  assert.equal((await asked('/entered')).body, 'otc=A%22%5C%3C1')
  assert.deepEqual(JSON.parse((await asked('/seen/entered')).body), { native: 'undefined', handlers: [], typed: '' })
  assert.equal((await asked('/link')).cookie, undefined)
  cookie = {} // an open page would get it anew after they are cleared

  // A newer sign-in takes the window's place and still knows the user, until the cookies are cleared.
  const again = async () => {
    requests.length = 0
    await app.call('start_microsoft_login')
    return (await asked('/link')).cookie
  }
  assert.equal(await again(), 'who=me')
  assert.equal(await signInWindows(app), 1)
  await app.call('clear_ms_login_cookies')
  assert.equal(await again(), undefined)

  // Also while the window closes, and WebKit still writes what its page has stored.
  more = '<script>setInterval(() => indexedDB.open(Math.random()), 5)</script>'
  await again()
  await asked('/seen/entered')
  refuses = true
  await app.call('start_microsoft_login')
  await app.inPage(async () => {
    for (const end = Date.now() + 1500; Date.now() < end; ) await window.native.call('clear_ms_login_cookies')
  })
  assert.equal(await signInWindows(app), 0)
})
