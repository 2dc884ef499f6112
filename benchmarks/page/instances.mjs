// From the press on "Instances" to the frame that shows them.
import { startLauncher } from '../../testing/window/launcher.mjs'

const count = 300
const loaders = ['vanilla', 'fabric', 'forge', 'neo_forge']

function instanceFiles() {
  const folders = Array.from({ length: 8 }, (_, i) => ({ id: `folder-${i}`, name: `Folder ${i}`, color: null, collapsed: false }))
  const files = { 'VornickLauncher/settings.json': JSON.stringify({ instance_folders: folders }) }
  for (let i = 0; i < count; i++)
    files[`VornickLauncher/instances/pack-${i}/instance.json`] = JSON.stringify({
      id: `pack-${i}`,
      name: `Pack ${(i * 7919) % count}`,
      minecraft_version: '1.21.1',
      loader: loaders[i % loaders.length],
      loader_version: { channel: 'stable' },
      created_at: '2026-03-02T18:20:00Z',
      tags: i % 3 === 0 ? ['coop'] : [],
      folder_id: i % 4 === 0 ? `folder-${i % folders.length}` : null,
    })
  return files
}

export default async function (test) {
  const app = await startLauncher(test, { files: instanceFiles() })
  const show = (view) => app.click('nav button', view)
  const times = []
  for (let run = 0; run < 15; run++) {
    await show('Play')
    await app.waitFor('main button', 'PLAY')
    times.push(
      await app.inPage(async () => {
        const frame = () => new Promise(requestAnimationFrame)
        const button = [...document.querySelectorAll('nav button')].find((one) => one.textContent === 'Instances')
        await frame()
        const start = performance.now()
        button.click()
        await frame()
        await new Promise((painted) => setTimeout(painted))
        return performance.now() - start
      }),
    )
    await app.waitFor('li', 'Pack 1')
  }
  const median = times.sort((a, b) => a - b)[7]
  return `show-instances ${median.toFixed(0)} ms (${count} instances, median of 15, best ${times[0].toFixed(0)} ms; to stay under 100 ms)`
}
