// The instances view in the real window: by keyboard alone, and with cards dragged by a real pointer.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { startLauncher, until } from './launcher.mjs'

const keys = { tab: '\uE004', enter: '\uE007', right: '\uE014', down: '\uE015', delete: '\uE017', f2: '\uE032' }

const files = {
  'VornickLauncher/settings.json': JSON.stringify({ instance_folders: [{ id: 'old', name: 'Old worlds', color: '#3b82f6', collapsed: false }] }),
}
for (const name of ['Alpha', 'Beta', 'Gamma'])
  files[`VornickLauncher/instances/${name}/instance.json`] = JSON.stringify({
    id: name,
    name,
    minecraft_version: '1.21.1',
    loader: 'fabric',
    loader_version: { channel: 'stable' },
    created_at: '2026-03-02T18:20:00Z',
  })

const saved = async (app) => (await app.call('get_instances')).map(({ name, folder_id }) => `${name} ${folder_id ?? '-'}`).join(', ')
const untilSaved = (app, expected) => until(expected, async () => (await saved(app)) === expected)

const focused = (app) => app.inPage(() => document.activeElement.textContent)
const tabTo = (app, label) =>
  until(`the focus on ${label}`, async () => {
    await app.press(keys.tab)
    return (await focused(app)) === label
  })

test('instances are renamed, filed and deleted by keyboard', async (t) => {
  const app = await startLauncher(t, { files })
  await app.waitFor('nav button', 'Instances')
  await tabTo(app, 'Instances')
  await app.press(keys.enter)
  await app.waitFor('h1', 'Instances')
  await tabTo(app, 'Alpha')
  await app.press(keys.right)
  assert.equal(await focused(app), 'Beta')

  await app.press(keys.f2)
  await app.waitFor('li input')
  await app.press('Z')
  await app.press(keys.enter)
  await untilSaved(app, 'Alpha -, Gamma -, Z -')

  await until('the focus on the renamed card', async () => (await focused(app)) === 'Z')
  await app.press('\uE008', '\uE03A') // Shift F10: its menu
  await app.waitFor('[role=menu]')
  await until('the focus on the folder', async () => {
    await app.press(keys.down)
    return (await focused(app)) === 'Old worlds'
  })
  await app.press(keys.enter)
  await untilSaved(app, 'Alpha -, Gamma -, Z old')

  await tabTo(app, 'Gamma')
  await app.press(keys.delete)
  await app.waitFor('[role=dialog]', '"Gamma" goes to the trash')
  await tabTo(app, 'Delete')
  await app.press(keys.enter)
  await untilSaved(app, 'Alpha -, Z old')
})

test('a card dropped on a folder moves into it', async (t) => {
  const app = await startLauncher(t, { files, manager: true })
  await app.click('nav button', 'Instances')
  await app.waitFor('li', 'Alpha')
  const window = (await app.run('xdotool', ['search', '--name', 'Vornick Launcher'])).out.trim().split('\n').at(-1)
  const pointer = (...args) => app.run('xdotool', args.map(String))
  const center = (selector) =>
    app.inPage((selector) => {
      const { x, y, width, height } = document.querySelector(selector).getBoundingClientRect()
      return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
    }, selector)

  // A drag hears of the pointer only while it moves, and begins some time after the press.
  const moveAround = ({ x, y }, what, arrived) => {
    let step = 0
    return until(what, async () => {
      await pointer('mousemove', '--window', window, x + (step++ % 2) * 12, y)
      return arrived()
    })
  }
  const from = await center('li[data-stop=Alpha]')
  const to = await center('section[aria-label="Old worlds"] header')
  await pointer('mousemove', '--window', window, from.x, from.y, 'mousedown', 1)
  await moveAround(from, 'the drag', () => app.inPage(() => getComputedStyle(document.querySelector('li[data-stop=Alpha]')).opacity === '0'))
  await moveAround(to, 'the place for the card', () => app.find('section[aria-label="Old worlds"] li', 'Drop here'))
  await pointer('mouseup', 1)
  await untilSaved(app, 'Alpha old, Beta -, Gamma -')
  await app.waitUntilGone('li', 'Drop here')
})
