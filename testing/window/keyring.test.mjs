// The key to stored secrets lies in the desktop's keyring, which may be slow or locked.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { startDesktop, startLauncher, startServices, until } from './launcher.mjs'

test('nobody waits for the keyring, which is used as soon as it answers or is unlocked', async (t) => {
  const desktop = await startDesktop(t, { services: await startServices(t) })
  const state = path.join(desktop.home, 'keyring')
  const is = (word) => fs.writeFileSync(state, word)
  is('open')
  const script = fileURLToPath(new URL('keyring.py', import.meta.url))
  const keyring = desktop.spawn('/usr/bin/python3', [script, state], { stdio: ['ignore', 'pipe', 'inherit'] })
  await once(keyring.stdout, 'data')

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
