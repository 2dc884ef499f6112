// A pack among friends: published by one, installed and kept up to date by another, taken over on a third computer.
import assert from 'node:assert/strict'
import fs from 'node:fs'
import path from 'node:path'
import { test } from 'node:test'
import { findControl, startLauncher, startServices, until } from './launcher.mjs'

const token = 'stand-in-git-token' // the one that the stand-in's Git hosts take

/** Every file below a folder that has the text in it. */
const filesWith = (folder, text) =>
  fs
    .readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && fs.readFileSync(path.join(entry.parentPath, entry.name)).includes(text))
    .map((entry) => entry.name)

async function newInstance(app, name) {
  const { id } = await app.call('create_custom_instance', { name, minecraftVersion: '1.20.1', loader: 'fabric', loaderVersion: 'stable' })
  await app.reload()
  await app.waitFor('nav button', 'Instances')
  await app.click('nav button', 'Instances')
  await app.click('main li button', name)
  await app.waitFor('main h1', name)
  return id
}

const install = async (app, instanceId, query) => {
  const search = { instanceId, projectType: 'mod', source: 'modrinth' }
  const [{ project_id: projectId }] = await app.call('search_content', { ...search, query, filters: {}, offset: 0 })
  await app.call('install_content', { ...search, projectId })
}

const connect = async (app) => {
  await app.use('Share with friends')
  await app.waitFor('[role=dialog] h3', 'Connect GitHub')
  await app.type('[role=dialog] input[type=password]', `${token}\uE007`)
}

const mods = (app, id) => fs.readdirSync(path.join(app.data, 'instances', id, 'minecraft/mods')).sort()

async function startFriend(t, services) {
  const friend = await startLauncher(t, { services, env: { JAVA_TOOL_OPTIONS: '-Dgame.stays=true' } })
  await friend.waitFor('main')
  await friend.call('add_offline_account', { username: 'Juniper' })
  await friend.reload()
  await friend.waitFor('nav button', 'Juniper')
  return friend
}

async function play(friend, button) {
  await friend.use(button)
  await friend.waitFor('main button', 'Game running')
  await friend.use('Stop')
  await friend.waitFor('main button', 'PLAY')
}

test('friends install a shared pack by its link, and get its updates', async (t) => {
  const services = await startServices(t)
  const maker = await startLauncher(t, { services })
  const id = await newInstance(maker, 'Harbour')
  await install(maker, id, 'lamps')
  const script = 'minecraft/scripts/ferry.zs'
  fs.mkdirSync(path.join(maker.data, 'instances', id, path.dirname(script)), { recursive: true })
  fs.writeFileSync(path.join(maker.data, 'instances', id, script), 'sail()')

  await connect(maker)
  await maker.waitFor('[role=dialog] button', 'Share now')
  await maker.screenshot('share-ready.png')
  await maker.use('Share now')
  await maker.waitFor('[role=dialog] h3', 'Live and shareable')
  const link = await until('the link', () => maker.inPage(() => document.querySelector('[aria-label="Share link"]').value))
  await maker.screenshot('share-live.png')
  assert.deepEqual(filesWith(maker.home, token), [], 'the token is written down nowhere')

  const friend = await startFriend(t, services)
  await friend.startAgain([link])
  await friend.use('Install')
  await friend.waitFor('main h1', 'Harbour')
  await play(friend, 'PLAY')
  const [{ id: copy }] = await friend.call('get_instances')
  assert.deepEqual(mods(friend, copy), mods(maker, id))

  const game = path.join(friend.data, 'instances', copy, 'minecraft')
  const own = { 'options.txt': 'renderDistance:3', 'saves/Home/level.dat': 'home' }
  for (const [file, text] of Object.entries(own)) {
    fs.mkdirSync(path.dirname(path.join(game, file)), { recursive: true })
    fs.writeFileSync(path.join(game, file), text)
  }

  // The maker changes a mod and writes news.
  const [{ path: removed }] = await maker.call('list_mods', { instanceId: id })
  await maker.call('remove_content', { instanceId: id, path: removed })
  fs.writeFileSync(path.join(maker.data, 'instances', id, 'minecraft/mods/ferry.txt'), 'There was no such file when the pack was chosen.')
  await maker.click('[role=tab]', 'Details')
  await maker.use('Write it here')
  await maker.type('[aria-label=Headline]', 'The ferry sails')
  await maker.type('[aria-label="What\'s new?"]', 'To the second island.')
  await maker.type('[aria-label="JVM arguments"]', '-Dfrom=maker')
  await maker.click('[role=tab]', 'Changes')
  await maker.click('[role=tab]', 'Details') // what was typed is still there
  await maker.click('[role=dialog] header [aria-label=Close]')
  await maker.waitFor('[role=dialog] h2', 'Discard changes?')
  await maker.use('Keep editing')
  await maker.use('Save settings')
  await maker.waitFor('aside [role=status]', "You've changed this modpack")
  await maker.click('[role=tab]', 'Changes')
  await maker.waitFor('[role=gridcell]', 'Pack settings')
  await maker.screenshot('share-changes.png')
  await maker.use('Publish update')
  await maker.waitFor('aside [role=status]', 'Friends have your latest version')
  await maker.waitFor('[role=dialog] p', 'Up to date')

  // The friend is told, and keeps what is theirs.
  await friend.click('nav button', 'Instances')
  await friend.click('nav button', 'Play')
  await friend.waitFor('main button', 'UPDATE')
  await friend.screenshot('share-friend.png')
  await play(friend, 'UPDATE')
  assert.deepEqual(mods(friend, copy), mods(maker, id))
  for (const [file, text] of Object.entries(own)) assert.equal(fs.readFileSync(path.join(game, file), 'utf8'), text)
  await friend.waitFor('section', 'The ferry sails')

  // On another computer the maker goes on with the same pack, and then lets go of it.
  const other = await startLauncher(t, { services })
  const third = await newInstance(other, 'Harbour')
  await connect(other)
  await other.use('Link an existing repo')
  const { share } = await maker.call('get_instance', { id })
  await other.type('[aria-label="Repository address"]', `${share.repo_url}\uE007`)
  await other.waitFor('[role=dialog] h2', 'Java arguments of this modpack')
  await other.screenshot('share-java-arguments.png')
  await other.use('Use them')
  await other.waitFor('[role=dialog] h3', 'Live and shareable')
  await other.click('[role=dialog] footer button', 'Cancel')
  await other.click('[role=tab]', 'Changes') // which takes nothing of the choice away, though none of it is here yet
  await other.waitFor('[role=gridcell]', 'scripts/ferry.zs')
  await other.click('aside button', 'Sync from shared copy')
  await other.click('[role=dialog] footer button', 'Sync from shared copy')
  await other.waitFor('aside [role=status]', 'Friends have your latest version')
  await other.screenshot('share-relinked.png')
  assert.deepEqual(mods(other, third), mods(maker, id))
  assert.equal(fs.readFileSync(path.join(other.data, 'instances', third, script), 'utf8'), 'sail()')
  assert.deepEqual((await other.call('get_instance', { id: third })).extra_jvm_args, ['-Dfrom=maker'])

  // What is published there is not undone here.
  await install(other, third, 'swift')
  await other.use('Publish update')
  await other.waitFor('[role=status]', 'Published. Friends get it')
  await maker.use('Publish update')
  await maker.waitFor('[role=dialog] h2', 'The shared copy has newer changes')
  await maker.screenshot('share-newer.png')
  await maker.click('[role=dialog] footer button', 'Cancel')
  await maker.use('Sync from shared copy')
  await maker.click('[role=dialog] footer button', 'Sync from shared copy')
  await until('the other mod', () => mods(maker, id).length === mods(other, third).length)
  assert.deepEqual(mods(maker, id), mods(other, third))
  await maker.waitFor('aside [role=status]', 'Friends have your latest version')
  await maker.use('Publish update')
  await until('the publication', async () => (await maker.call('get_instance', { id })).share.published_version === '1.0.3')
  const published = await (await fetch(`${share.pack_url.replace('pack.toml', 'index.toml')}`)).text()
  assert.match(published, /swift-chunks/)
  await other.use('Disconnect sharing')
  await other.click('[role=dialog] footer button', 'Disconnect sharing')
  await other.waitFor('[role=dialog] button', 'Share now')
})

test('what a friend chose of a shared pack holds through its updates', async (t) => {
  const services = await startServices(t)
  const published = async (name) => {
    const files = [1, 2].map((version) => ({ name: `${name}-${version}.0.jar`, bytes: `${name} ${version}`, version: `${version}.0` }))
    const body = JSON.stringify({ title: name, files })
    return (await fetch(`${new URL(services.modrinth).origin}/content/modrinth`, { method: 'POST', body })).json()
  }
  const projects = { gears: await published('gears'), rain: await published('rain'), fog: await published('fog'), glow: await published('glow') }
  const maker = await startLauncher(t, { services })
  const { id: instanceId } = await maker.call('create_custom_instance', { name: 'Harbour', minecraftVersion: '1.20.1', loader: 'fabric', loaderVersion: 'stable' })
  await maker.call('forge_connect', { provider: 'github', token })
  const put = (name, version) =>
    maker.call('install_content_version', { instanceId, projectId: projects[name].id, versionId: projects[name].files[version - 1].version_id, projectType: 'mod', source: 'modrinth' })
  for (const name in projects) await put(name, 1)

  /** Publishes the mods: `optional` ones, and "glow" for those who want the light of this name. */
  let configId = ''
  const publish = async (versions, optional, light) => {
    const paths = Object.fromEntries(Object.keys(projects).map((name) => [name, `mods/${name}-${versions[name] ?? 1}.0.jar`]))
    const choices = ['Plain', light].map((name) => ({ id: name.toLowerCase(), name, description: '', default: false }))
    const selection = {
      mods: Object.values(paths),
      files: [],
      known_mods: Object.values(paths),
      optional: Object.fromEntries(optional.map((name) => [paths[name], { description: '', default: name === 'fog' }])),
      flavor_groups: [{ id: 'light', name: 'Light', description: '', side: 'both', choices }],
      flavor_assignments: { [paths.glow]: [light.toLowerCase()] },
    }
    const config = { id: configId, name: 'Harbour (shared)', format: 'packwiz', pack_name: 'Harbour', author: '', version: '1.0.0', selection, created_at: 0, unsup: true, sign: true, sign_format: 'signify' }
    configId = (await maker.call('save_export_config', { instanceId, config })).id
    await maker.call('publish_pack', { instanceId, configId, confirmEmbedded: true, provider: 'github' })
  }
  await publish({}, ['rain', 'fog'], 'Golden')

  const friend = await startFriend(t, services)
  await friend.startAgain([await maker.call('share_link', { instanceId })])
  await friend.use('Install')
  await friend.click('[role=radio]', 'Golden')
  await friend.click('[role=checkbox]', 'rain')
  await friend.click('[role=checkbox]', 'fog')
  await friend.screenshot('share-choices.png')
  await friend.use('Install')
  await friend.waitFor('main h1', 'Harbour')
  const modsAfter = async (button) => {
    await play(friend, button)
    const [{ id }] = await friend.call('get_instances')
    return mods(friend, id)
  }
  const update = async () => {
    await friend.click('nav button', 'Instances')
    await friend.click('nav button', 'Play')
    return modsAfter('UPDATE')
  }
  assert.deepEqual(await modsAfter('PLAY'), ['gears-1.0.jar', 'glow-1.0.jar', 'rain-1.0.jar'])

  await publish({}, ['gears', 'rain', 'fog'], 'Golden')
  assert.deepEqual(await update(), ['gears-1.0.jar', 'glow-1.0.jar', 'rain-1.0.jar'], 'a mod became optional')

  for (const name of ['rain', 'fog']) await put(name, 2)
  await publish({ rain: 2, fog: 2 }, ['gears', 'rain', 'fog'], 'Golden')
  assert.deepEqual(await update(), ['gears-1.0.jar', 'glow-1.0.jar', 'rain-2.0.jar'], 'optional mods have new versions')

  await publish({ rain: 2, fog: 2 }, ['gears', 'rain', 'fog'], 'Radiant')
  assert.deepEqual(await update(), ['gears-1.0.jar', 'glow-1.0.jar', 'rain-2.0.jar'], 'the light has another name')
  await friend.screenshot('share-choices-kept.png')
})

test('what shows as ticked is what friends get, also while the launcher answers slowly', async (t) => {
  const services = await startServices(t)
  const maker = await startLauncher(t, { services })
  const id = await newInstance(maker, 'Harbour')
  await install(maker, id, 'lamps')
  const lamps = mods(maker, id).find((name) => name.includes('lamps'))
  const scripts = path.join(maker.data, 'instances', id, 'minecraft/scripts')
  fs.mkdirSync(scripts, { recursive: true })
  for (const name of ['ferry.zs', 'diary.zs']) fs.writeFileSync(path.join(scripts, name), name)
  const diary = 'scripts/diary.zs'

  /** Holds the lists back that the launcher answers, until they may come. */
  const holdLists = () =>
    maker.inPage(() => {
      const { native } = window.webkit.messageHandlers
      const post = (window.post ??= native.postMessage.bind(native))
      const held = new Promise((done) => (window.letListsCome = done))
      window.native_ = native // else the change would be gone with it
      native.postMessage = (message) => (message[0] === 'change_shared_setup' ? post(message).finally(() => held) : post(message))
    })
  const letListsCome = () => maker.inPage(() => window.letListsCome())
  /** Clicks a file's box, if asked to, and answers whether it is ticked then; null when it does not show. */
  const look = (file, click) =>
    maker.inPage(
      async (file, click) => {
        const row = () => [...document.querySelectorAll('[role=gridcell]')].find((row) => row.querySelector(`[title="${file}"]`))
        if (click && !row().closest('[inert]')) row().querySelector('[data-box]').click()
        await new Promise((done) => setTimeout(done, 50))
        return row() ? row().ariaSelected === 'true' : null
      },
      file,
      click,
    )
  const listed = () => until('the list', () => maker.inPage(findControl, 'Look again for changes', false))
  const tick = async (file) => {
    await listed()
    const ticked = await look(file, true)
    await new Promise((done) => setTimeout(done, 1000)) // it is saved
    return ticked
  }
  const published = async (button = 'Publish update') => {
    const shared = async () => (await maker.call('get_instance', { id })).share
    const before = (await shared())?.published_version
    await maker.use(button)
    await until('the publication', async () => (await shared())?.published_version !== before)
    return (await fetch((await shared()).pack_url.replace('pack.toml', 'index.toml'))).text()
  }

  await connect(maker)
  await published('Share now')
  await maker.click('[role=dialog] [role=tab]', 'Files')
  await maker.click('[role=gridcell]', 'scripts')
  await until('the files', async () => (await look(diary)) !== null)
  assert.deepEqual([await tick(diary), await tick(diary)], [false, true])
  assert.match(await published(), /diary/)

  assert.equal(await tick(diary), false)
  assert.doesNotMatch(await published(), /diary/)
  await holdLists()
  await maker.use('Sync from shared copy')
  await maker.click('[role=dialog] footer button', 'Sync from shared copy')
  await maker.waitFor('[role=status]', 'Modpack is up to date')
  assert.equal(await look(diary, true), false, 'a list of before takes no ticks')
  await letListsCome()
  await listed()
  assert.equal(await look(diary), false)
  assert.deepEqual([await tick(diary), await tick(diary)], [true, false])
  assert.doesNotMatch(await published(), /diary/)

  // The dialog opens again before the launcher has answered.
  await maker.click('[role=dialog] [role=tab]', 'Mods')
  await listed()
  await holdLists()
  assert.equal(await look(lamps, true), false)
  await maker.press('\uE00C')
  await maker.waitUntilGone('[role=dialog]')
  await maker.use('Manage sharing')
  await maker.waitFor('[role=dialog] h3', 'Live and shareable')
  assert.equal(await look(lamps), null, 'the list of before is gone')
  await letListsCome()
  await listed()
  assert.equal(await look(lamps), false)
  assert.doesNotMatch(await published(), /lamps/)

  // What came since does not show yet.
  await listed()
  fs.writeFileSync(path.join(scripts, 'letter.zs'), 'private')
  await maker.use('Publish update')
  await maker.waitFor('[role=dialog] p', 'scripts/letter.zs')
  await maker.screenshot('share-came-since.png')
  await maker.click('[role=dialog] footer button', 'Cancel')
  await maker.click('[role=dialog] [role=tab]', 'Files')
  await listed()
  await maker.click('[role=gridcell]', 'scripts')
  await until('the new file', () => look('scripts/letter.zs'))
})
