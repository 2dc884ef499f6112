// The log of a running game, in the real viewer: growing while it is followed, scrolled and searched.
import fs from 'node:fs'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { startLauncher, startServices } from '../../testing/window/launcher.mjs'

const count = 200_000

const line = (i) => {
  const time = `[${new Date(i * 40).toISOString().slice(11, 19)}]`
  if (i % 41 === 7) return `${time} [Render thread/WARN]: Missing sound: item.goat_horn.play ${'and more '.repeat(i % 40)}`
  if (i % 97 === 50) return `\tat net.example.world.chunk.Region.read(Region.java:${i})`
  return `${time} [Render thread/INFO]: Created: 1024x512x${i % 4} minecraft:textures/atlas/blocks.png-atlas`
}
const lines = (from, number) => Array.from({ length: number }, (_, i) => line(from + i) + '\n').join('')

export default async function measure(test) {
  const app = await startLauncher(test, { services: await startServices(test) })
  await app.call('add_offline_account', { username: 'Player' })
  const choice = { minecraftVersion: '1.20.1', loader: 'vanilla', loaderVersion: 'stable' }
  const instance = await app.call('create_custom_instance', { name: 'Long', ...choice })
  await app.call('update_instance', { id: instance.id, changes: { extra_jvm_args: ['-Dgame.stays=true'] } })
  const log = path.join(app.data, 'instances', instance.id, 'minecraft/logs/latest.log')
  await app.inPage(() => void setTimeout(() => location.reload()))
  await app.click('main button', 'PLAY')
  await app.waitFor('main button', 'Game running')
  fs.writeFileSync(log, lines(0, count))

  await app.inPage(() => {
    let last = performance.now()
    window.gaps = []
    const frame = (now) => {
      window.gaps.push(now - last)
      last = now
      requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  })
  const longest = async (work) => {
    await sleep(500)
    await app.inPage(() => void (window.gaps = []))
    await work()
    await sleep(500)
    return app.inPage(() => Math.max(...window.gaps))
  }
  // Little by little, or to places all over the log.
  const scroll = (far) =>
    app.inPage(async (far) => {
      const list = document.querySelector('[role=dialog] [tabindex="0"]')
      for (let i = 0; i < 120; i++) {
        list.scrollTop = far ? list.scrollHeight * Math.abs(Math.sin(i)) : i * 60
        await new Promise(requestAnimationFrame)
      }
    }, far)

  await app.click('nav button', 'Logs')
  await app.waitFor('[role=dialog] [data-index]')
  const results = {
    grow: await longest(async () => {
      for (let i = 0; i < 20; i++) {
        fs.appendFileSync(log, lines(count + i * 500, 500))
        await sleep(100)
      }
      await app.waitFor('[role=dialog] [data-index]', line(count + 9999))
    }),
    scroll: await longest(() => scroll(false)),
    jump: await longest(() => scroll(true)),
    search: await longest(async () => {
      await app.type('[role=dialog] input', 'goat')
      await app.waitFor('[role=dialog]', '5122 matches')
    }),
  }
  return Object.entries(results)
    .map(([name, time]) => `log-${name} ${time.toFixed(0)} ms (longest frame, ${count} lines; to stay under 50 ms)`)
    .join('\n')
}
