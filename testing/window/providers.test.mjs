// Modrinth and CurseForge as the player meets them.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { startLauncher, startServices } from './launcher.mjs'

test("a player's own key opens CurseForge, and is kept protected", async (t) => {
  const app = await startLauncher(t, { services: { ...(await startServices(t)), 'curseforge-key': '' } })
  const search = () => app.call('search_modpacks', { source: 'curseforge', query: 'valley', filters: {}, offset: 0 })
  await assert.rejects(search(), /Add a CurseForge API key in Settings/)

  await app.click('button', 'Settings')
  await app.click('[role=tab]', 'Launcher')
  await app.type('[aria-label="CurseForge API key"]', '$2a$10$mine\uE007')
  await app.waitFor('h2', 'Downloads')
  await app.inPage(() => document.querySelector('[aria-label="CurseForge API key"]').scrollIntoView({ block: 'center' }))
  await app.screenshot('settings-providers.png')
  const [pack] = await search()
  assert.equal(pack.title, 'Quiet Valley')
  assert.doesNotMatch(fs.readFileSync(path.join(app.data, 'settings.json'), 'utf8'), /\$mine/)
})
