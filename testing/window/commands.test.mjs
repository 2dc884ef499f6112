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
  await say('world backup New World', /^Several worlds are called "New World"/)
  await say(['world', 'backup', 'Deep cave'], 'Backed up “Deep cave”')
  await say('world play cave', 'Add an account before playing.')
  await say('world delete nowhere', 'No world matching "nowhere".')
  await say('world delete two', 'No world matching "two".') // the folder of a world with another name
  await say('world delete cave; instance list')
  await app.waitFor('[role=dialog]', 'goes to the trash')
  await app.use('Cancel')
  await app.waitUntilGone('[role=dialog]')
  assert.deepEqual(await app.inPage(() => window.told), [], 'what follows a refused question does not run')
  assert.ok(fs.existsSync(path.join(saves, 'cave')))
  await say('world delete cave')
  await app.click('[role=dialog] footer button', 'Delete')
  await until('the end of the world', () => !fs.existsSync(path.join(saves, 'cave')))
  await say('world list', '2 worlds in My Base')

  await app.call('save_servers', { instanceId: 'a', servers: [{ name: 'Harbour town', ip: '127.0.0.1:9', icon: null, featured: false, starred: false }] })
  await say('server list', '1 server in My Base')
  await say('server ping harbour', 'Harbour town is offline.')
  await say('server join', 'server join - Missing: <server>')
  await say('server join nowhere', 'No server matching "nowhere".')

  await app.call('add_offline_account', { username: 'Juniper' })
  await app.reload()
  const sayAgain = await talkTo(app)
  await sayAgain('instance launch a --server nowhere', 'No server matching "nowhere".')
  await sayAgain('server join harbour', 'Joining Harbour town…')
  await app.waitFor('main button', 'Game running')
  await sayAgain('instance launch a', 'My Base is running.')
  await sayAgain('instance delete a', 'My Base is running.')
  await sayAgain('instance stop a', 'Stopping My Base…')
  await app.waitFor('main button', 'PLAY')
  await sayAgain('instance select b')
  await until('the other instance', async () => (await app.call('get_settings')).selected_instance === 'b')
  await app.use('Instance settings')
  await app.waitFor('main', 'Override launcher default')
  await sayAgain('instance delete b')
  await app.waitFor('[role=dialog]', 'My Base')
  await app.screenshot('command-question.png')
  await app.click('[role=dialog] footer button', 'Delete')
  await until('one instance less', async () => (await app.call('get_instances')).length === 2)
  await view(app, 'Instances')
  await sayAgain('instance create')
  await app.waitFor('[role=dialog]', 'New instance')
})

/** The launcher's web site, whose documents try what they can, and a packwiz pack. */
async function startSite(t) {
  const harmful = '<script>window.harmed = 1</script><img src=x onerror="window.harmed = 2"><a href="javascript:harmed = 3">a</a>\n\n[file](file:///etc/passwd) [mail](mailto:a@b)'
  const documents = {
    '/version.json': () => JSON.stringify({ version: 'v9.1.0', notes: `# Better\n\n${harmful}`, url: `${url}/get` }),
    '/changelog.md': () => `# Before\n\n${harmful}\n\n[page](${url}/page)`,
    '/pack.toml': () => 'name = "Harbour"\nversion = "2"\n[index]\nfile = "index.toml"\n[versions]\nminecraft = "1.20.1"\nfabric = "0.15.0"',
    '/index.toml': () => 'files = []',
  }
  const server = http.createServer((request, reply) => {
    const document = documents[request.url]
    reply.writeHead(document ? 200 : 404).end(document?.())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${server.address().port}`
  t.after(() => {
    server.closeAllConnections()
    server.close()
  })
  return url
}

test('commands for packs, accounts, skins, settings and the launcher itself', async (t) => {
  const site = await startSite(t)
  const services = { ...(await startServices(t)), website: site }
  const pack = { kind: 'packwiz', url: `${site}/pack.toml`, unsup: false }
  const files = {
    ...instance('pack', 'Harbour', { pack, modpack_locked: true }),
    ...instance('plain', 'Plain'),
    'VornickLauncher/settings.json': JSON.stringify({ last_version: '0.6.0', selected_instance: 'plain' }),
    '../config/user-dirs.dirs': 'XDG_DOWNLOAD_DIR="$HOME/Downloads"\n',
  }
  const desktop = await startDesktop(t, { services, files })
  const opened = desktop.catchOpened()
  const app = await startLauncher(t, { desktop })

  await app.waitFor('[role=dialog] h1', 'Before')
  await app.screenshot('changelog.png')
  const links = () => app.inPage(() => [...document.querySelectorAll('[role=dialog] .markdown a')].forEach((link) => link.click()))
  await links()
  await app.use("Let's go")
  await app.waitFor('main aside', 'Version 9.1.0 of the launcher is available')
  await app.use("What's new")
  await app.waitFor('[role=dialog] h1', 'Better')
  await links()
  await app.click('[role=dialog] footer button', 'Close')
  await app.waitUntilGone('[role=dialog]')
  assert.equal(await app.inPage(() => window.harmed), null)
  assert.ok((await app.address()).startsWith('page://launcher/'), 'the page is still there')
  await until('the one link that may open', () => opened() === `${site}/page\n`)

  const say = await talkTo(app)
  await say('modpack status', 'Plain is not a modpack instance.')
  await say('instance select harbour; modpack status', /^Harbour: not installed → 2/)
  await say('modpack sync', 'Syncing Harbour…')
  await app.waitFor('[role=status] p', 'Installed Harbour')
  await say('modpack repair', 'Repairing Harbour…')
  await until('the end of the repair', () => app.inPage(() => window.told.includes('Modpack is up to date')))
  await say('modpack unlock', 'Modpack unlocked.')
  await say('modpack lock', 'Modpack locked.')
  await say('modpack export', 'modpack export - Missing: <format>')
  await say('modpack export exe', /^Unknown format "exe"/)
  await say('modpack export modrinth', /^Exported to .*Harbour.*\.mrpack$/)
  await say('modpack reinstall')
  await app.click('[role=dialog] footer button', 'Reinstall')
  await until('the end of the installation', () => app.inPage(() => window.told.includes('Modpack is up to date')))

  await say('account list', 'No accounts.')
  await say('skin list', 'No account signed in.')
  await say('account login')
  const accountId = await until('the account', async () => (await app.call('get_accounts')).selected)
  const { username } = (await app.call('get_accounts')).accounts[0]
  await app.call('seed_current_skin', { accountId })
  await say('skin list', '1 saved skin')
  await say('skin apply', 'skin apply - Missing: <skin>')
  await say('skin apply nothing', 'No skin matching "nothing".')
  await say('skin apply current', 'Applied Current skin.')
  await say('skin cape nothing', 'No cape matching "nothing".')
  await say('skin cape travel', 'Equipped Traveller.')
  await say('skin cape NONE', 'Cape removed.')
  await say('skin delete current', /^Can't delete the selected skin/)
  await say('account list', `${username} *`)
  await say('account select nobody', 'No account matching "nobody".')
  await say(['account', 'select', username], `Now playing as ${username}.`)
  await say(['account', 'remove', username], `Removed ${username}.`)
  assert.equal(await app.find('nav button', username), null)

  await say('settings get resolution', 'resolution = null')
  await say('settings get nothing', 'Unknown key "nothing".')
  await say('settings set max-memory', 'settings set - Missing: <value>')
  await say('settings set max-memory 511.9', 'must be ≥ 512')
  await say('settings set max-memory much', 'expected a number')
  await say('settings set max-memory 512.4; settings get max-memory', 'max-memory = 512')
  await say('settings set reduce-motion maybe', 'expected true/false')
  await say('settings set reduce-motion ON; settings set high-contrast yes', 'Set high-contrast = yes.')
  await say('theme AMBREL-OCEAN', /^Unknown theme/)
  await say('theme Light', 'Theme set to Light.')
  await say('theme ambrel-ocean', 'Theme set to ambrel-ocean.')
  await say('accent red', 'Expected a #rrggbb hex color.')
  await say('accent FF9400', 'Accent set to #FF9400.')
  const settings = await app.call('get_settings')
  assert.deepEqual([settings.reduce_motion, settings.high_contrast, settings.theme, settings.accent_color], [true, true, 'ambrel-ocean', '#FF9400'])
  await say('accent Default', 'Accent reset to default.')

  await say('app version', 'Vornick Launcher 0.7.0')
  await say('app check-update', 'Update available: v9.1.0 (run /app update)')
  await say('app update', /^The download page of v9\.1\.0 opens/)
  await until('the page', () => opened().endsWith(`${site}/get\n`))
  await say('instance open plain')
  await until('the folder', () => opened().endsWith('/instances/plain/minecraft\n'))
  await say('app upload-log', 'There is no log yet. It begins with the first game.')
  await say('app view-log')
  await app.waitFor('[role=dialog]', 'log')
  await app.press(escape)
  await app.waitUntilGone('[role=dialog]')
  await say('app about')
  await app.waitFor('[role=dialog]', 'v0.7.0')
  await app.screenshot('about.png')
  await app.press(escape)
  await app.waitUntilGone('[role=dialog]')
  await say('HELP', /^Type \/ to browse/)

  await say('app install-cli', /^CLI installed: .*\.local\/bin\/Vornick - /)
  const shim = path.join(app.home, '.local/bin/Vornick')
  assert.deepEqual(await app.run(shim, ['instance', 'select', 'Plain']), { code: 0, out: '' })
  await app.waitFor('main h1', 'Plain')
})

test('the palette finds, completes, pins and runs by keyboard alone', async (t) => {
  const app = await startLauncher(t, { files: { ...instance('a', 'My Base'), ...instance('b', 'Castle') } })
  await app.waitFor('main h1')
  const write = async (words) => {
    for (const letter of words) await app.press(letter)
  }
  const line = () => app.inPage(() => document.querySelector('[role=combobox][aria-label="Command palette"]').value)

  await app.press(control, 'k')
  await app.waitFor('[role=option]') // the first time its code may be on its way
  await write('open wor')
  await app.waitFor('[role=option][aria-selected=true]', 'Open Worlds')
  await app.press(enter)
  await app.waitFor('main h1', 'Worlds')

  await app.press(control, 'k')
  await write('/inst')
  await app.press(tab)
  await write('sel')
  await app.press(tab)
  await app.waitFor('[role=option]', 'My Base')
  await app.screenshot('palette.png')
  await write('base')
  await app.waitFor('[role=option][aria-selected=true]', 'My Base')
  await app.press(tab)
  assert.equal(await line(), '/instance select "My Base" ')
  await app.press(tab) // there is nothing to complete: on to the pin
  await app.press(enter)
  await app.press(escape)
  await app.waitUntilGone('[role=dialog]')

  await app.press(control, 'k')
  await app.waitFor('[role=option][aria-selected=true]', 'instance select "My Base"')
  await app.press(down)
  await app.press('\uE013') // and up again
  await app.press(enter)
  await app.waitFor('main h1', 'My Base')
  assert.equal((await app.call('get_settings')).selected_instance, 'a')

  await app.press(control, 'k')
  await app.waitFor('[role=dialog]')
  await app.press(control, 'k')
  await app.waitUntilGone('[role=dialog]')
})
