// Playing: a click installs the game and starts it, another one stops it.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices, until } from './launcher.mjs'

test('a game is installed, played and stopped', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t) })
  await app.call('add_offline_account', { username: 'Player' })
  const loader = { loader: 'vanilla', loaderVersion: 'stable' }
  const instance = await app.call('create_custom_instance', { name: 'My game', minecraftVersion: '1.20.1', ...loader })
  instance.extra_jvm_args = ['-Dgame.stays=true']
  await app.call('update_instance', { instance })
  await app.call('set_active_instance', { instanceId: instance.id })
  await app.inPage(() => void setTimeout(() => location.reload()))

  await app.click('button', 'PLAY')
  await app.waitFor('button', 'Stop game')
  await app.screenshot('playing.png')
  const log = path.join(app.data, 'instances', instance.id, 'minecraft/logs/game_output.log')
  await until('the game', () => fs.readFileSync(log, 'utf8').endsWith('ready\n'))
  assert.deepEqual(await app.call('get_running'), [instance.id])

  await app.click('button', 'Stop game')
  await app.waitFor('button', 'PLAY')
  await app.screenshot('played.png')
  assert.ok(fs.readFileSync(log, 'utf8').endsWith('saved\n'))
  assert.equal(await app.find('[role=dialog]'), null, 'a stop is no crash')
})
