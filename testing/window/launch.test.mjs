// Playing: a click installs the game and starts it, another one stops it.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices, until } from './launcher.mjs'

async function startWithGame(t) {
  const app = await startLauncher(t, { services: await startServices(t) })
  await app.call('add_offline_account', { username: 'Player' })
  const loader = { loader: 'vanilla', loaderVersion: 'stable' }
  const instance = await app.call('create_custom_instance', { name: 'My game', minecraftVersion: '1.20.1', ...loader })
  instance.extra_jvm_args = ['-Dgame.stays=true']
  await app.call('update_instance', { instance })
  const folder = path.join(app.data, 'instances', instance.id)
  return { app, instance, folder, log: () => fs.readFileSync(path.join(folder, 'minecraft/logs/game_output.log'), 'utf8') }
}

test('a game is installed, played and stopped', async (t) => {
  const { app, instance, log } = await startWithGame(t)
  await app.call('set_active_instance', { instanceId: instance.id })
  await app.inPage(() => void setTimeout(() => location.reload()))

  await app.click('button', 'PLAY')
  await app.waitFor('main button', 'Game running')
  await until('the game', () => log().endsWith('ready\n'))
  assert.deepEqual(await app.call('get_running'), [instance.id])
  await app.screenshot('playing.png')

  await app.click('main button', 'Game running')
  await app.waitFor('button', 'PLAY')
  await app.screenshot('played.png')
  assert.ok(log().endsWith('saved\n'))
  assert.equal(await app.find('[role=dialog]'), null, 'a stop is no crash')
})

test('the launcher can quit during a game, which goes on', async (t) => {
  const { app, instance, folder, log } = await startWithGame(t)
  const findGame = async () => Number((await app.run('pgrep', ['-f', folder])).out)
  await app.call('launch', { instanceId: instance.id })
  await until('the game', () => fs.existsSync(path.join(folder, 'minecraft/logs/game_output.log')) && log().endsWith('ready\n'))
  const game = await findGame()
  await new Promise((passed) => setTimeout(passed, 1100)) // shorter games do not count

  app.call('window_close').catch(() => {})
  await until('the play time', () => JSON.parse(fs.readFileSync(path.join(folder, 'instance.json'))).playtime_seconds >= 1)
  assert.equal(await findGame(), game)
  process.kill(game, 'SIGKILL')
})
