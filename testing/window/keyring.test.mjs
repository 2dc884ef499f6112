// The key to stored secrets lies in the desktop's keyring, which may be slow or locked.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { startDesktop, startLauncher, startServices, until } from './launcher.mjs'

/** A desktop with a keyring, and a function that says how that is from now on. */
async function startKeyring(t) {
  const desktop = await startDesktop(t, { services: await startServices(t) })
  const state = path.join(desktop.home, 'keyring')
  const is = (word) => fs.writeFileSync(state, word)
  is('open')
  const script = fileURLToPath(new URL('keyring.py', import.meta.url))
  const keyring = desktop.spawn('/usr/bin/python3', [script, state], { stdio: ['ignore', 'pipe', 'inherit'] })
  await once(keyring.stdout, 'data')
  return { desktop, state, is, keyring }
}

/** The same, with the key to a player's session in the keyring, and a game of theirs. */
async function startPlayer(t) {
  const started = await startKeyring(t)
  const first = await startLauncher(t, started)
  await first.call('start_microsoft_login')
  const account = await until('the account', async () => (await first.call('get_accounts')).selected)
  const { id } = await first.call('create_custom_instance', { name: 'My game', minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: '' })
  await first.quit()
  return { ...started, account, id }
}

/** In the page: plays, and answers how that has ended. With `calledOff` it is cancelled at once. */
const play = (instanceId, calledOff) =>
  new Promise((ended) => {
    window.native.on('launch://exited', ended)
    window.native.call('launch', { instanceId }).then(() => calledOff && window.native.call('cancel_op', { instanceId }))
  })

test('nobody waits for the keyring, which is used as soon as it answers or is unlocked', async (t) => {
  const { desktop, state, is, keyring } = await startKeyring(t)
  const first = await startLauncher(t, { desktop })
  assert.ok(!fs.existsSync(`${state}.secrets`), 'who has no secrets leaves nothing there')
  await first.call('start_microsoft_login')
  const id = await until('the account', async () => (await first.call('get_accounts')).selected)
  assert.ok(fs.existsSync(`${state}.secrets`), 'a key in the keyring')
  await first.call('remove_account', { id }) // else its owner is asked at the start
  await first.call('save_settings', { changes: { curseforge_api_key: 'mine' } })
  assert.ok(!fs.existsSync(path.join(desktop.env.XDG_CONFIG_HOME, 'VornickLauncher/key')))
  await first.quit()

  for (const word of ['slow', 'locked']) {
    is(word)
    const app = await startLauncher(t, { desktop })
    const key = async () => (await app.call('get_settings')).curseforge_api_key
    assert.equal(await key(), null)
    if (word === 'locked') {
      const search = app.call('search_modpacks', { source: 'curseforge', query: '', filters: {}, offset: 0 }).catch(() => {})
      await once(keyring.stdout, 'data') // its owner is asked
      is('open')
      await search
    }
    is('open')
    await until('the key', async () => (await key()) === 'mine')
    await app.quit()
  }
})

test('who plays gets their session out of a slow keyring, and out of one that they did not unlock before', async (t) => {
  const { desktop, is, keyring, account, id } = await startPlayer(t)
  for (const word of ['slow', 'refused']) {
    is(word)
    const app = await startLauncher(t, { desktop })
    if (word === 'refused') {
      await app.call('account_status', { id: account }) // as the page has asked, too
      keyring.stdout.once('data', () => is('open'))
      is('locked')
    }
    const { error, code } = await app.inPage(play, id)
    assert.deepEqual({ error, code }, { error: null, code: 0 })
    await app.quit()
  }
})

test('a keyring that stays closed ends no session, and holds up nobody twice', async (t) => {
  const { desktop, is, account, id } = await startPlayer(t)
  for (const word of ['refused', 'silent']) {
    is(word)
    const app = await startLauncher(t, { desktop })
    const { error_code, needs_relogin } = await app.inPage(play, id)
    assert.deepEqual({ error_code, needs_relogin }, { error_code: 'keyring', needs_relogin: false })
    const begun = Date.now()
    assert.equal(await app.call('account_status', { id: account }), 'ok')
    is('silent')
    assert.equal((await app.inPage(play, id, true)).cancelled, true)
    assert.ok(Date.now() - begun < 5000)
    await app.quit()
  }
})
