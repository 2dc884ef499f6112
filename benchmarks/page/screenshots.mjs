// Scrolling through thousands of screenshots: the frames that came late.
import fs from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { startLauncher } from '../../testing/window/launcher.mjs'

const count = 5000
const picture = fileURLToPath(new URL('../../frontend/public/Vornick-logo.png', import.meta.url))

export default async function (test) {
  const instance = { id: 'a', name: 'A', minecraft_version: '1.21.1', loader: 'vanilla', loader_version: { channel: 'stable' }, created_at: '2026-03-02T18:20:00Z' }
  const app = await startLauncher(test, {
    files: { 'VornickLauncher/instances/a/instance.json': JSON.stringify(instance), 'VornickLauncher/instances/a/minecraft/screenshots/0.png': '' },
  })
  const folder = path.join(app.data, 'instances/a/minecraft/screenshots')
  fs.copyFileSync(picture, path.join(folder, '0.png'))
  for (let i = 1; i < count; i++) fs.linkSync(path.join(folder, '0.png'), path.join(folder, `${i}.png`))
  await app.click('nav button', 'Screenshots')
  await app.waitFor('main img')

  const frames = await app.inPage(async () => {
    const scroller = document.querySelector('main [data-scrolls]')
    const times = []
    let last = await new Promise(requestAnimationFrame)
    for (let i = 0; i < 300; i++) {
      scroller.scrollTop += 90
      const now = await new Promise(requestAnimationFrame)
      times.push(now - last)
      last = now
    }
    return times.sort((a, b) => a - b)
  })
  const late = frames.filter((time) => time > 34).length
  return `scroll-screenshots ${late} late frames of 300 (${count} screenshots; median ${frames[150].toFixed(0)} ms, longest ${frames.at(-1).toFixed(0)} ms)`
}
