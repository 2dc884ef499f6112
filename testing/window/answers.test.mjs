// How the launcher's answers reach the page.
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { disturb, startLauncher, startServices } from './launcher.mjs'

const instance = { id: 'a', name: 'A', minecraft_version: '1.20.1', loader: 'fabric', loader_version: { channel: 'stable' }, created_at: '2026-03-02T18:20:00Z' }
const files = { 'VornickLauncher/instances/a/instance.json': JSON.stringify(instance) }

test('an answer of megabytes arrives as it was written', async (t) => {
  const app = await startLauncher(t, { files })
  const arrives = (piece, times) => app.inPage(async (piece, times) => {
    const notes = piece.repeat(times)
    await window.native.call('update_instance', { id: 'a', changes: { notes } })
    return (await window.native.call('get_instances'))[0].notes === notes
  }, piece, times)
  assert.ok(await arrives('Größe 日本 🐢 \0\u0001\u007f\u2028\ufeff"\\\r\n', 200_000))
})

// WebKit drops what it has of the page's JavaScript after ten quiet seconds. A launcher that still uses it then dies
// sooner or later, mostly within three rounds.
test('answers may take longer than ten seconds, whatever the player looks at meanwhile', async (t) => {
  const services = await startServices(t)
  const app = await startLauncher(t, { services, files })
  await disturb(services, '/modrinth/*', { delay: 10_400 })
  for (let round = 0; round < 5; round++) {
    await app.inPage(() => {
      const search = (query) => window.native.call('search_content', { instanceId: 'a', query, projectType: 'mod', source: 'modrinth', filters: {}, offset: 0 })
      window.found = Promise.all([...'aeioulnrst'].map(search)).then((lists) => lists.every((list) => list.length > 0))
    })
    await sleep(10_000)
    for (const view of ['Servers', 'Play', 'Content', 'Worlds', 'Instances', 'Servers', 'Play', 'Content']) await app.use(view)
  }
  assert.ok(await app.inPage(() => window.found))
})
