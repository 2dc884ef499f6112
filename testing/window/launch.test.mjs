// A game outlives the launcher that started it.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startDesktop, startLauncher, startServices, until } from './launcher.mjs'

test('the launcher can quit during a game, which goes on and can be stopped by the next launcher', async (t) => {
  // Without a UTF-8 locale, Java would not find a folder with such a name as the data folder has here.
  const env = { JAVA_TOOL_OPTIONS: '-Dgame.stays=true', LC_ALL: 'C' }
  const desktop = await startDesktop(t, { services: await startServices(t), env })
  const app = await startLauncher(t, { desktop })
  await app.call('add_offline_account', { username: 'Player' })
  const loader = { loader: 'vanilla', loaderVersion: 'stable' }
  const { id } = await app.call('create_custom_instance', { name: 'My game', minecraftVersion: '1.20.1', ...loader })
  const folder = path.join(app.data, 'instances', id)
  const output = path.join(folder, 'minecraft/logs/game_output.log')
  const findGame = async () => Number((await app.run('pgrep', ['-f', folder], { env: { ...process.env, LC_ALL: 'C.UTF-8' } })).out)

  await app.call('launch', { instanceId: id })
  await until('the game', () => fs.existsSync(output) && fs.readFileSync(output, 'utf8').endsWith('ready\n'))
  const game = await findGame()
  assert.ok(game > 0)
  await new Promise((passed) => setTimeout(passed, 1100)) // shorter games do not count

  app.call('window_close').catch(() => {})
  await until('the play time', () => JSON.parse(fs.readFileSync(path.join(folder, 'instance.json'))).playtime_seconds >= 1)
  assert.equal(await findGame(), game)

  await app.quit()
  const report = path.join(folder, 'minecraft/hs_err_pid1.log') // as Java leaves one when it crashes meanwhile
  fs.writeFileSync(report, `java_command: Main --gameDir ${folder} --accessToken eyJhb.eyJ4.a-b_c --userType msa`)
  const next = await startLauncher(t, { desktop })
  await until('the report without the token', () => fs.readFileSync(report, 'utf8').endsWith(`--accessToken ${'*'.repeat(16)} --userType msa`))
  await assert.rejects(next.call('launch', { instanceId: id }), /already running/)
  await assert.rejects(next.call('delete_instance', { instanceId: id }))
  assert.deepEqual(await next.call('get_running'), [id])
  await next.click('button', 'Stop')
  await until('the end of the game', async () => (await next.call('get_running')).length === 0)
  assert.match(fs.readFileSync(output, 'utf8'), /saved\n$/)
})
