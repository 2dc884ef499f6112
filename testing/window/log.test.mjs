// The log of a running game, used by keyboard alone.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices, until } from './launcher.mjs'

const [tab, enter, escape, control, backspace] = ['\uE004', '\uE007', '\uE00C', '\uE009', '\uE003']

test('a log is followed, uploaded, copied and searched, and starts over with the next game', async (t) => {
  const answer = JSON.stringify({ success: true, id: 'x7Kq', url: 'https://paste.example/x7Kq', raw: '' })
  const paste = http.createServer((_, response) => response.end(answer)).listen(0, '127.0.0.1')
  t.after(() => paste.close())
  await once(paste, 'listening')
  const services = { ...(await startServices(t)), 'log-paste': `http://127.0.0.1:${paste.address().port}` }

  const app = await startLauncher(t, { services })
  await app.call('add_offline_account', { username: 'Player' })
  const choice = { minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: 'stable' }
  const instance = await app.call('create_custom_instance', { name: 'My game', ...choice })
  await app.call('update_instance', { id: instance.id, changes: { extra_jvm_args: ['-Dgame.stays=true'] } })
  await app.reload()

  const focused = () => app.inPage(() => document.activeElement.textContent || document.activeElement.placeholder)
  const goTo = (name) =>
    until(`the focus on ${name}`, async () => {
      if ((await focused()) === name) return true
      await app.press(tab)
    })
  await app.waitFor('main button', 'PLAY')
  await goTo('PLAY')
  await app.press(enter)
  await app.waitFor('main button', 'Game running')
  assert.equal(await focused(), 'Game running') // the focus stayed

  await goTo('Logs')
  await app.press(enter)
  await app.waitFor('[role=dialog] .log-default', 'ready') // what it prints, until it begins a log
  const log = path.join(app.data, 'instances', instance.id, 'minecraft/logs/latest.log')
  fs.writeFileSync(log, '[12:00:00] [main/INFO]: Hello, token:eyJhbGciOiJIUzI1NiJ9.e30.c2ln\n[12:00:01] [main/WARN]: Grüße aus der H')
  await app.waitFor('.log-warn', 'Grüße aus der H')
  fs.appendFileSync(log, 'öhle\n')
  await app.waitFor('.log-warn', 'Grüße aus der Höhle')

  await goTo('Upload to mclo.gs')
  await app.press(enter)
  await app.waitFor('[role=dialog]', 'https://paste.example/x7Kq')
  await app.press(escape)
  await app.waitUntilGone('[role=dialog]', 'https://paste.example/x7Kq')
  assert.equal(await focused(), 'Upload to mclo.gs')

  await goTo('Copy')
  await app.press(enter)
  await app.waitFor('[role=dialog] button', 'Copied')
  await goTo('Search logs…')
  await app.press(control, 'v')
  const typed = () => app.inPage(() => document.activeElement.value)
  await until('the copied log', async () => (await typed()).endsWith('Grüße aus der Höhle'))
  assert.match(await typed(), /Hello, token:\*+\W/) // others will read it
  await app.press(control, 'a')
  await app.press(backspace)
  await app.press('w')
  await app.waitFor('[role=dialog]', '1 match')
  await app.waitUntilGone('[role=dialog]', '1 matches')
  await app.screenshot('log.png')

  fs.writeFileSync(log, 'A new world\n') // as the next game does
  await app.waitUntilGone('.log-warn')
  await app.waitFor('.log-default', 'A new world')
  await app.press(escape) // empties the search
  await app.press(escape)
  await app.waitUntilGone('[role=dialog]')
})

test('a game that Java refuses to start shows why', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t) })
  await app.call('add_offline_account', { username: 'Player' })
  const choice = { minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: 'stable' }
  const instance = await app.call('create_custom_instance', { name: 'My game', ...choice })
  await app.call('update_instance', { id: instance.id, changes: { extra_jvm_args: ['-XX:+Nonsense'] } })
  await app.reload()
  await app.click('main button', 'PLAY')
  await app.waitFor('[role=dialog]', "Unrecognized VM option 'Nonsense'")
  await app.waitFor('[role=dialog] [role=status]', 'Crashed (exit code 1)') // and no toast over the last lines
  await app.screenshot('log-crash.png')

  await app.press(escape)
  await app.waitUntilGone('[role=dialog]')
  await app.call('update_instance', { id: instance.id, changes: { pre_launch_command: 'sleep 3' } })
  await app.click('main button', 'PLAY')
  await app.click('nav button', 'Servers') // who does something else meanwhile is led there, no more
  await app.click('[role=status] button', 'My game ended with an error')
  await app.waitFor('[role=dialog] [role=status]', 'Crashed (exit code 1)')
})
