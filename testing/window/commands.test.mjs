// Every command, as another process hands it to the running launcher: with what it needs, without, and with what is wrong.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { test } from 'node:test'
import { gzipSync } from 'node:zlib'
import { startDesktop, startLauncher, startServices, until } from './launcher.mjs'

const [tab, enter, escape, control, down] = ['\uE004', '\uE007', '\uE00C', '\uE009', '\uE015']

const instance = (id, name, fields = {}) => ({
  [`VornickLauncher/instances/${id}/instance.json`]: JSON.stringify({
    id,
    name,
    minecraft_version: '1.20.1',
    loader: 'fabric',
    loader_version: { channel: 'stable' },
    created_at: '2026-03-02T18:20:00Z',
    modpack_locked: false,
    ...fields,
  }),
})

const text = (value) => Buffer.concat([Buffer.from([value.length >> 8, value.length]), Buffer.from(value)])
const level = (name) => gzipSync(Buffer.concat([Buffer.from([10, 0, 0, 10]), text('Data'), Buffer.from([8]), text('LevelName'), text(name), Buffer.from([0, 0])]))

/** Collects what the launcher says, and answers how to send it a command line and what it said to that. */
async function talkTo(app) {
  await app.waitFor('main section')
  await app.inPage(() => {
    window.told = []
    const look = () => {
      for (const toast of document.querySelectorAll('[role=status] p, [role=alert] p'))
        if (!toast.counted) {
          toast.counted = true
          window.told.push(toast.textContent)
        }
    }
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
  })
  return async (words, answer) => {
    await app.inPage(() => (window.told = []))
    const line = Array.isArray(words) ? words : [words]
    assert.deepEqual(await app.startAgain(line), { code: 0, out: '' })
    if (answer === undefined) return
    const fits = (said) => (answer instanceof RegExp ? answer.test(said) : said === answer)
    let told
    await until(`${line.join(' ')}: ${answer}`, async () => (told = await app.inPage(() => window.told)).some(fits)).catch((error) => {
      throw new Error(`${error.message}, but it said ${JSON.stringify(told)}`)
    })
  }
}

const view = (app, title) => app.waitFor('main h1', title)

test('commands for instances, content, worlds and servers', async (t) => {
  const services = await startServices(t)
  const desktop = await startDesktop(t, {
    services,
    env: { JAVA_TOOL_OPTIONS: '-Dgame.stays=true' },
    files: {
      ...instance('a', 'My Base'),
      ...instance('b', 'My Base'),
      ...instance('c', 'Castle'),
      'VornickLauncher/instances/a/minecraft/saves/one/level.dat': level('New World'),
      'VornickLauncher/instances/a/minecraft/saves/two/level.dat': level('New World'),
      'VornickLauncher/instances/a/minecraft/saves/cave/level.dat': level('Deep cave'),
    },
  })
  const app = await startLauncher(t, { desktop })
  const say = await talkTo(app)
  const saves = path.join(app.data, 'instances/a/minecraft/saves')

  await say('wish', 'Unknown command: wish')
  await say('go', 'go - Missing: <view>')
  await say('go nowhere', /^Unknown view "nowhere"/)
  await say('go SETTINGS')
  await view(app, 'Settings')
  await say('open:instances')
  await view(app, 'Instances')

  await say('instance list', '3 instances')
  await say('instance select', 'instance select - Missing: <instance>')
  await say(['instance', 'select', 'My Base'], /^Ambiguous instance "My Base" - be more specific: ., .$/)
  await say('instance select my', /^Ambiguous/)
  await say('instance select nobody', 'No instance matching "nobody".')
  await say(['instance', 'select', 'a', ';', 'world', 'list'], '3 worlds in My Base')
  await view(app, 'Worlds')
  await say('instance info cas', 'Castle - Fabric 1.20.1, RAM default, unlocked')
  await say('instance launch castle', 'Add an account before playing.')
  await say('instance stop castle', "Castle isn't running.")
  await say('instance set c', 'instance set - Missing: <key> <value>')
  await say('instance set c constructor 1', /^Unknown key "constructor"/)
  await say('instance set c max-memory 0', 'must be ≥ 512')
  await say('instance set c max-memory 2048.4', 'Castle: set max-memory.')
  await say('instance set c java-policy maybe', 'expected auto|system|custom')
  await say('instance set c resolution 1920 × 1080', 'Castle: set resolution.')
  await say(['instance', 'set', 'c', 'notes', 'Bring a; bed'], 'Castle: set notes.')
  await say('instance set c name High castle', 'Castle: set name.')
  const castle = await app.call('get_instance', { id: 'c' })
  assert.deepEqual([castle.max_memory_mb, castle.min_memory_mb, castle.resolution, castle.notes, castle.name], [2048, 512, [1920, 1080], 'Bring a; bed', 'High castle'])

  await say('content list', '0 item(s) in My Base')
  await say('content search', 'content search - Missing: <query>')
  await say('content search lamps --source nowhere', /^Unknown source/)
  await say('content search lamps', /Evening Lamps/)
  await say('content search zzzz', 'No results.')
  await say('content install zzzz', 'No matching mod.')
  await say('content install lamps', 'Installed Evening Lamps (+1 deps).')
  await say('content disable evening', 'Disabled Evening Lamps.')
  await say('content enable evening-lamps-1.1.jar', 'Enabled Evening Lamps.')
  await say('content disable nothing', 'No content matching "nothing".')
  await say('content update-all', /^Updated|^Everything up to date/)
  await say('content remove evening', 'Removed Evening Lamps.')
  assert.equal((await app.call('list_mods', { instanceId: 'a' })).length, 1)

  await say('world backup', 'world backup - Missing: <world>')
  await say('world backup New World', /^Ambiguous world "New World" - be more specific: (one, two|two, one)$/)
  await say(['world', 'backup', 'Deep cave'], 'Backed up “Deep cave”')
  await say('world play cave', 'Add an account before playing.')
  await say('world delete nowhere', 'No world matching "nowhere".')
  await say('world delete two; instance list')
  await app.waitFor('[role=dialog]', 'will be deleted')
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')
  assert.deepEqual(await app.inPage(() => window.told), [], 'what follows a refused question does not run')
  assert.ok(fs.existsSync(path.join(saves, 'two')))
  await say('world delete two')
  await app.click('[role=dialog] footer button', 'Delete')
  await until('the end of the world', () => !fs.existsSync(path.join(saves, 'two')))
  await say('world list', '2 worlds in My Base')

  await app.call('save_servers', { instanceId: 'a', servers: [{ name: 'Harbour town', ip: '127.0.0.1:9', icon: null, featured: false, starred: false }] })
  await say('server list', '1 server in My Base')
  await say('server ping harbour', 'Harbour town is offline.')
  await say('server join', 'server join - Missing: <server>')
  await say('server join nowhere', 'No server matching "nowhere".')

  await app.call('add_offline_account', { username: 'Juniper' })
  await app.inPage(() => location.reload())
  const sayAgain = await talkTo(app)
  await sayAgain('instance launch a --server nowhere', 'No server matching "nowhere".')
  await sayAgain('server join harbour', 'Joining Harbour town…')
  await app.waitFor('main button', 'Game running')
  await sayAgain('instance launch a', 'My Base is running.')
  await sayAgain('instance delete a', 'My Base is running.')
  await sayAgain('instance stop a', 'Stopping My Base…')
  await app.waitFor('main button', 'PLAY')
  await sayAgain('instance delete b')
  await app.waitFor('[role=dialog]', 'My Base')
  await app.screenshot('command-question.png')
  await app.click('[role=dialog] footer button', 'Delete')
  await until('one instance less', async () => (await app.call('get_instances')).length === 2)
  await sayAgain('instance create')
  await app.waitFor('[role=dialog]', 'New instance')
})
