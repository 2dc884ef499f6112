// Packwiz packs: from a link or an address to an instance.
import assert from 'node:assert/strict'
import { once } from 'node:events'
import http from 'node:http'
import { test } from 'node:test'
import { startLauncher, until } from './launcher.mjs'

const index = 'files = [["mods/lamps.pw.toml", "", "", "", true], ["mods/maps.pw.toml", "", "", "", true]]'
const mod = (name, chosen) => `name = "${name}"
filename = "${name}.jar"
option = {optional = true, default = ${chosen}, description = "Adds ${name}"}
[download]
url = ""`

const setup = { id: '', name: '', format: 'packwiz', pack_name: '', version: '', selection: {} }

/** Serves a pack at the answered address, on every branch of a GitHub repository if that is what is asked for. */
async function servePack(t) {
  const files = {
    'pack.toml': 'name = "Quiet Lights"\n[index]\nfile = "index.toml"\n[versions]\nminecraft = "1.20.1"\nfabric = "0.15.0"',
    'index.toml': index,
    'mods/lamps.pw.toml': mod('Lamps', true),
    'mods/maps.pw.toml': mod('Maps', false),
    'Vornick.share.json': JSON.stringify({ ...setup, params: { jvm_args: ['-Xss4M', '-Dlights=quiet'] } }),
  }
  const server = http.createServer(({ url }, reply) => {
    const body = url.startsWith('/api/') ? '[{"name":"main"},{"name":"dev/next"}]' : files[url.replace(/^\/raw\/ann\/lights\/(main|dev\/next)\//, '')]
    reply.writeHead(body ? 200 : 404).end(body)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  t.after(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${server.address().port}`
}

test('a shared pack is shown, asks for its optional parts and becomes an instance', async (t) => {
  const server = await servePack(t)
  const link = `vornick://install?pack_url=${encodeURIComponent(`${server}/raw/ann/lights/main/pack.toml`)}&shared_by=Ann&description=Soft+light&ram=3072`
  const app = await startLauncher(t, { args: [link], welcome: true })
  await app.waitFor('p', 'Shared by Ann')
  await app.screenshot('packwiz-share.png')
  await app.use('Install')
  await app.waitFor('span', '-Xss4M -Dlights=quiet')
  await app.screenshot('packwiz-jvm-args.png')
  await app.use('Use them')
  await app.waitFor('[role=checkbox], [type=checkbox], label', 'Lamps')
  await app.screenshot('packwiz-optional.png')
  await app.click('button', 'Install with')
  const [instance] = await until('the instance', async () => {
    const found = (await app.call('get_instances')).filter(({ pack }) => pack.kind === 'packwiz')
    return found.length > 0 && found
  })
  assert.equal(instance.name, 'Quiet Lights')
  assert.deepEqual(instance.optional_mods, ['mods/lamps.pw.toml'])
  assert.deepEqual(instance.extra_jvm_args, ['-Xss4M', '-Dlights=quiet'])
  assert.deepEqual([instance.loader, instance.max_memory_mb, instance.notes], ['fabric', 3072, 'Soft light'])

  await app.quit()
  const next = await startLauncher(t, { desktop: app, welcome: true })
  await next.waitFor('h1', 'Welcome to Vornick Launcher') // which had to wait for the link
})

test("a GitHub repository's branches with a pack are listed, and an instance switches to one", async (t) => {
  const server = await servePack(t)
  const services = { 'github-web': `${server}/web`, 'github-api': `${server}/api`, 'github-raw': `${server}/raw` }
  const app = await startLauncher(t, { services })
  const [main, next] = await app.call('list_packwiz_branches', { repo: `${server}/web/ann/lights` })
  assert.deepEqual([main.name, next.name], ['main', 'dev/next'])
  const { id } = await app.call('create_packwiz_instance', { name: 'Mine', url: main.pack_url })
  const { name, pack } = await app.call('switch_packwiz_branch', { id, url: next.pack_url })
  assert.deepEqual([name, pack.url], ['Mine', next.pack_url])
})

test('an address without a pack is explained', async (t) => {
  const server = await servePack(t)
  const app = await startLauncher(t, { args: [`vornick://install?pack_url=${encodeURIComponent(`${server}/none.toml`)}`], welcome: true })
  await app.use('Install')
  await app.waitFor('[role=alert]', 'This is no longer there')
  await app.waitFor('[role=alert]', '404 Not Found')
})
