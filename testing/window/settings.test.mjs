// What a player changes is there again after a restart: in the settings, in an instance, and among the accounts.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { once } from 'node:events'
import http from 'node:http'
import { test } from 'node:test'
import { startDesktop, startLauncher, startServices, until } from './launcher.mjs'

const castle = { id: 'castle', name: 'Castle', minecraft_version: '1.20.1', loader: 'vanilla', created_at: '2026-01-01T00:00:00Z' }
const files = { 'VornickLauncher/instances/castle/instance.json': JSON.stringify(castle) }
const [tab, enter, right, down] = ['\uE004', '\uE007', '\uE014', '\uE015']

test('settings are changed by keyboard alone and stay changed', async (t) => {
  const services = { ...(await startServices(t)), 'ms-application-id': '' }
  const desktop = await startDesktop(t, { services, files })
  const app = await startLauncher(t, { desktop })

  /** Moves the focus on until it is on the control with this name. */
  const reach = async (name) => {
    for (let presses = 0; presses < 80; presses++) {
      const focused = await app.inPage(() => {
        const focus = document.activeElement
        const label = document.getElementById(focus.getAttribute('aria-labelledby')) ?? focus.labels?.[0]
        return [focus.ariaLabel, focus.textContent.trim(), focus.title, label?.textContent]
      })
      if (focused.includes(name)) return
      await app.press(tab)
    }
    throw new Error(`no way to ${name}`)
  }
  const open = async (...names) => {
    for (const name of names) {
      await reach(name)
      await app.press(enter)
    }
  }
  const write = async (name, text) => {
    await reach(name)
    for (const key of text) await app.press(key)
    await app.press(tab)
  }

  await app.waitFor('button', 'Add one to play')
  await open('Manage accounts')
  await app.waitFor('[role=dialog]', 'No accounts yet')
  await open('Sign in with Microsoft')
  await app.waitFor('[role=alert]', 'Offline accounts work')
  await app.screenshot('sign-in-refused.png')
  await write('Username', 'Juniper')
  await open('Add')
  await app.waitFor('[role=dialog] li', 'Juniper')
  await app.press('\uE00C')
  await app.waitUntilGone('[role=dialog]')

  await open('Settings')
  await write('Width', '1600')
  await write('Post-exit command', 'true')
  await reach('Defaults')
  await app.press(right)
  await reach('Grey (default)')
  for (let steps = 0; steps < 2; steps++) await app.press(down)
  await app.waitFor('.theme-ocean')
  await app.screenshot('settings.png')

  await open('Open instance settings')
  await open('Override launcher default')
  await write('Notes', 'Bring a bed')
  await reach('Preset')
  for (const key of [down, down, enter]) await app.press(key)
  await app.screenshot('instance-settings.png')
  await reach('Pre-launch command')
  for (const key of 'true') await app.press(key) // and the window closes with the cursor in the field

  await app.quit()
  const again = await startLauncher(t, { desktop })
  await again.waitFor('.theme-ocean')
  await again.waitFor('button', 'Juniper')
  const settings = await again.call('get_settings')
  assert.deepEqual(settings.default_resolution, [1600, 720])
  assert.deepEqual([settings.post_exit_command, settings.accent_color], ['true', '#06b6d4'])
  const [instance] = await again.call('get_instances')
  assert.deepEqual([instance.notes, instance.max_memory_mb, instance.pre_launch_command], ['Bring a bed', settings.default_max_memory_mb, 'true'])
  assert.equal(instance.extra_jvm_args[0], '-XX:+UseG1GC')
})

test('an edit that cannot be saved is undone and told, also when the window closes over it', async (t) => {
  const app = await startLauncher(t, { files, manager: true })
  await app.click('[title="Open instance settings"]')
  await app.waitFor('label', 'Override launcher default')
  fs.rmSync(path.join(app.data, 'instances/castle'), { recursive: true })
  await app.click('label', 'Override launcher default')
  await app.waitFor('[role=alert]', "'castle' was not found")
  await app.waitFor('[role=switch][aria-checked=false]')

  await app.click('[role=alert] [aria-label=Close]')
  await app.waitUntilGone('[role=alert]', "'castle' was not found")
  await app.type('[aria-label=Notes]', 'Bring a bed')
  const launcher = await app.launcherId()
  await app.call('restart_app')
  await app.waitFor('[role=alert]', "'castle' was not found")
  await until('the window', app.isShown)
  await new Promise((passed) => setTimeout(passed, 2100)) // as long as it waits for a page that hangs
  assert.ok(await app.isShown())
  await app.quit()
  await until('its end, without a restart', () => !fs.existsSync(`/proc/${launcher}/exe`))
})

test('a Java download that hardly comes forward can be cancelled', async (t) => {
  let left = false
  const server = http.createServer((_, reply) => {
    reply.writeHead(200, { 'Content-Length': 50_000_000 }).write('a')
    reply.on('close', () => (left = true))
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => {
    server.closeAllConnections()
    server.close()
  })
  const app = await startLauncher(t, { services: { adoptium: `http://127.0.0.1:${server.address().port}` } })
  await app.click('button', 'Settings')
  await app.click('button', 'Java 21')
  await app.waitFor('[role=status], [role=alert], li', 'Downloading Java 21')
  await app.screenshot('java-download.png')
  await app.click('button', 'Cancel')
  await until('the download to end', () => left)
  await app.waitFor('button:not([disabled])', 'Java 21')
})
