// The tray icon, driven over D-Bus as a panel does.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { startLauncher, until } from './launcher.mjs'

const files = { 'VornickLauncher/settings.json': JSON.stringify({ close_to_tray: true }) }

async function startWithPanel(t) {
  const app = await startLauncher(t, { files })
  await app.waitFor('main')
  const panel = app.spawn('/usr/bin/python3', [fileURLToPath(new URL('panel.py', import.meta.url))], { stdio: ['ignore', 'pipe', 'inherit'] })
  const icon = (await once(panel.stdout, 'data')).toString().trim()
  const ask = async (path, method, ...args) => {
    const target = ['--dest', icon, '--object-path', path, '--method', method]
    return (await app.run('gdbus', ['call', '--session', ...target, ...args])).out
  }
  return {
    ...app,
    click: () => ask('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', '0', '0'),
    property: (name) => ask('/StatusNotifierItem', 'org.freedesktop.DBus.Properties.Get', 'org.kde.StatusNotifierItem', name),
    menu: () => ask('/MenuBar', 'com.canonical.dbusmenu.GetLayout', '0', '--', '-1', '[]'),
    async choose(label) {
      const layout = await ask('/MenuBar', 'com.canonical.dbusmenu.GetLayout', '0', '--', '-1', '[]')
      const [, id] = layout.match(new RegExp(String.raw`\((\d+), \{[^}]*'label': <'${label}'>`))
      await ask('/MenuBar', 'com.canonical.dbusmenu.Event', id, 'clicked', '<0>', '0')
    },
    untilShown: () => until('the window', app.isShown),
    untilHidden: () => until('the window to hide', async () => !(await app.isShown())),
  }
}

test('closing hides the window in the tray; a click on the icon or the menu brings it back', async (t) => {
  const app = await startWithPanel(t)
  assert.match(await app.property('Title'), /Vornick Launcher/)
  assert.match(await app.property('IconPixmap'), /\[\(64, 64, \[byte /)
  const labels = [...(await app.menu()).matchAll(/'label': <'(.*?)'>/g)].map((match) => match[1])
  assert.deepEqual(labels, ['Open Vornick', 'Hide to tray', 'Quit'])

  await app.call('window_close')
  await app.untilHidden()
  await app.click()
  await app.untilShown()
  await app.choose('Hide to tray')
  await app.untilHidden()
  await app.choose('Open Vornick')
  await app.untilShown()
  await app.choose('Quit')
  await app.untilHidden()
  await assert.rejects(app.call('app_version'))
})
