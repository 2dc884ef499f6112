// Scrolling through thousands of screenshots: beside a plain list, since much depends on how the machine draws.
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

  /** The median and the longest of the frames while something scrolls, in milliseconds. */
  const scroll = (selector) =>
    app.inPage(async (selector) => {
      const scroller = document.querySelector(selector)
      const times = []
      let last = await new Promise(requestAnimationFrame)
      for (let i = 0; i < 60; i++) {
        scroller.scrollTop += 90
        const now = await new Promise(requestAnimationFrame)
        times.push(now - last)
        last = now
      }
      times.sort((a, b) => a - b)
      return { median: times[30], longest: times.at(-1) }
    }, selector)
  const pictures = await scroll('main [data-scrolls]')
  await app.inPage(() => {
    const list = document.body.appendChild(document.createElement('div'))
    list.id = 'plain'
    list.style.cssText = 'position: fixed; inset: 120px 20px 20px 220px; overflow: auto; background: black; z-index: 99'
    list.innerHTML = Array.from({ length: 3000 }, (_, i) => `<p>${i}</p>`).join('')
  })
  const plain = await scroll('#plain')
  const times = ({ median, longest }) => `${median.toFixed(0)} ms a frame, longest ${longest.toFixed(0)} ms`
  return `scroll-screenshots ${times(pictures)} (${count} screenshots; a plain list of numbers: ${times(plain)})`
}
