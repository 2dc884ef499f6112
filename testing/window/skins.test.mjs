// Skins and capes in the real window, against the stand-in for the Minecraft services.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { fileURLToPath } from 'node:url'
import { dropFiles, startLauncher, startServices, until } from './launcher.mjs'

const skin = (name) => fs.readFileSync(fileURLToPath(new URL(`../../frontend/public/skins/${name}.png`, import.meta.url)))

async function signIn(app) {
  await app.call('start_microsoft_login')
  return until('the account', async () => (await app.call('get_accounts')).selected)
}

/** In the page: whether the large preview shows a player. What it draws can be read only until the window shows it. */
const previewShows = async () => {
  const copy = document.createElement('canvas').getContext('2d')
  const canvas = document.querySelector('aside canvas')
  if (canvas.getContext('webgl2').isContextLost()) throw new Error('the preview lost its context')
  for (let i = 0; i < 100; i++) {
    await new Promise((done) => setTimeout(done, 1))
    copy.drawImage(canvas, 0, 0)
    if (copy.getImageData(0, 0, 200, 150).data.some((value) => value > 0)) return true
  }
  return false
}

test('a dropped skin is saved with slim arms and a cape, and worn', async (t) => {
  const files = { '../config/user-dirs.dirs': 'XDG_DOWNLOAD_DIR="$HOME/Downloads"\n' }
  const services = await startServices(t)
  const app = await startLauncher(t, { services, files, manager: true })
  const accountId = await signIn(app)
  await app.click('nav button', 'Skins')
  await app.waitFor('main', 'Current skin')

  const file = path.join(app.home, 'Winter.coat.png')
  fs.writeFileSync(file, skin('alex'))
  await dropFiles(app, [file])
  await app.waitFor('[role=dialog]', 'New skin')
  assert.equal(await app.inPage(() => document.querySelector('[role=dialog] input').value), 'Winter.coat')
  await app.use('Slim')
  await app.click('[role=dialog] [aria-label=Traveller]')
  await new Promise((done) => setTimeout(done, 1500))
  await app.screenshot('skin-editor.png')
  await app.click('[role=dialog] footer button', 'Save')
  await app.waitFor('[role=status] p', 'Saved preset')

  await app.waitFor('main [aria-label="Winter.coat"]')
  await app.inPage(() => document.querySelector('main [aria-label="Winter.coat"]').focus()) // shows the card's buttons
  await app.use('Apply')
  await app.waitFor('[role=status] p', 'Applied skin')
  const { model, capes } = await app.call('skin_profile', { accountId })
  assert.deepEqual([model, capes[0].active], ['slim', true])
  const { skins, selected } = await app.call('list_skins', { accountId })
  assert.deepEqual(skins.map((one) => [one.name, one.id === selected]), [['Winter.coat', true], ['Current skin', false]])
  assert.deepEqual(fs.readFileSync(skins[0].file), skin('alex'))
  await until('all skins', () => app.inPage(() => !document.querySelector('main [data-scrolls] .animate-spin')))
  await until('the player', () => app.inPage(previewShows))
  await app.screenshot('skins.png')

  for (const name of ['Grüße 1__.png', 'Grüße 1__ (2).png']) {
    const written = await app.call('export_skin', { source: skins[0].file, name: ' Grüße 1/! ' })
    assert.equal(written, path.join(app.home, 'Downloads', name))
    assert.deepEqual(fs.readFileSync(written), skin('alex'))
  }

  // The player puts on another one, for example in a browser.
  const form = new FormData()
  form.set('variant', 'classic')
  form.set('file', new Blob([skin('noor')]), 'noor.png')
  const reply = await fetch(`${services['mc-services']}/minecraft/profile/skins`, { method: 'POST', headers: { Authorization: 'Bearer x.signature-1' }, body: form })
  assert.equal(reply.status, 200)
  await app.waitFor('main [data-scrolls]', 'Selected')
  await app.reload()
  await app.click('nav button', 'Skins')
  await app.waitFor('main [aria-label="Winter.coat"]')
  await app.waitUntilGone('main [data-scrolls]', 'Selected')
  await until('the player', () => app.inPage(previewShows))
  await app.screenshot('skins-elsewhere.png')
})

test('sixty skins share one viewer, and the large preview survives them', async (t) => {
  const app = await startLauncher(t, { services: await startServices(t) })
  const accountId = await signIn(app)
  const data = [...skin('noor')]
  for (let i = 0; i < 60; i++) await app.call('create_preset', { accountId, name: `Skin ${i}`, model: 'classic', data })
  const { skins } = await app.call('list_skins', { accountId })
  await app.call('apply_saved_skin', { accountId, skinId: skins[0].id })
  await app.inPage(() => {
    window.contexts = 0
    const getContext = HTMLCanvasElement.prototype.getContext
    HTMLCanvasElement.prototype.getContext = function (kind, ...more) {
      if (kind.startsWith('webgl') && !this.counted) window.contexts += this.counted = 1
      return getContext.call(this, kind, ...more)
    }
  })
  await app.click('nav button', 'Skins')
  await app.waitFor('main', 'Skin 59')
  const pictures = () => {
    document.querySelector('main [data-scrolls]').scrollBy(0, 300) // they are drawn as one comes near
    return document.querySelectorAll('[aria-label^="Skin "] img').length
  }
  for (const count of [30, 60, 90, 120]) await until(`${count} pictures`, async () => (await app.inPage(pictures)) >= count)
  assert.ok((await app.inPage(() => window.contexts)) <= 4)
  await until('the player', () => app.inPage(previewShows))
  await app.screenshot('skins-many.png')
})
