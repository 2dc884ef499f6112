import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, enter, OpenDialogs, press, showPage } from '../../../dev/testPage'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { useUi } from '../../state/ui'
import { motdRuns } from './motd'
import { serverKey } from './server'
import { ServersView } from './ServersView'

test.each([
  ['§cRed §lBold§rplain', [{ text: 'Red ', color: '#ff5555' }, { text: 'Bold', color: '#ff5555', bold: true }, { text: 'plain', color: null }]],
  ['§#12ab34x§#12y', [{ text: 'x12y', color: '#12ab34' }]],
  ['a§kb§', [{ text: 'ab§', color: null }]],
  ['§L§Ex', [{ text: 'x', color: '#ffff55' }]],
])('the message %s', (motd, runs) => expect(motdRuns(motd)).toEqual(runs))

const server = (name: string, fields: Partial<ServerEntry> = {}): ServerEntry => ({
  name,
  ip: `${name.toLowerCase()}.example`,
  featured: false,
  starred: false,
  ...fields,
})
const online = { online: true, motd: 'Welcome', version: null, players_online: 1, players_max: 9, favicon: null, ping_ms: 20, error: null }
const text = () => document.body.textContent

let instances = 0
async function showServers(servers: ServerEntry[], ping: (address: string) => Promise<ServerStatus> = async () => online) {
  const stars = new Set(servers.filter(one => one.starred).map(serverKey))
  const native = stubNative({
    list_servers: () => servers,
    save_servers: () => null,
    toggle_star: ({ key }) => !stars.delete(key) && stars.add(key) !== undefined,
    ping_server: ({ address }) => ping(address),
  })
  const onQuickPlay = vi.fn()
  const onRemoved = vi.fn()
  const instanceId = `i${++instances}`
  const page = (canPlay: boolean) => (
    <>
      <ServersView {...{ canPlay, instanceId, onQuickPlay, onRemoved }} />
      <OpenDialogs />
    </>
  )
  const show = await showPage(page(true))
  const play = async () => {
    await show(page(false))
    await show(page(true))
  }
  const saved = () => native.calls('save_servers').at(-1)?.servers.map(one => one.name)
  return { native, onQuickPlay, onRemoved, saved, play }
}

test('a server is added, moved and removed; the featured one stays out of the file', async () => {
  const { saved, onRemoved, native } = await showServers([server('Guild', { featured: true, starred: true }), server('A', { icon: 'iVBO' }), server('B')])
  await press('Add server')
  await enter('Server address', ' c.example ')
  await act(async () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button')].at(-1)!.click())
  expect(saved()).toEqual(['A', 'B', 'c.example'])
  expect(native.calls('ping_server').map(({ address }) => address)).toContain('c.example')

  await press('Move down')
  expect(saved()).toEqual(['B', 'A', 'c.example'])
  expect(native.calls('save_servers').at(-1)!.servers[1]!.icon).toBe('iVBO')
  await press('Remove')
  expect(saved()).toEqual(['B', 'A', 'c.example'])
  await act(async () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button')].at(-1)!.click())
  expect(saved()).toEqual(['A', 'c.example'])
  expect(onRemoved).toHaveBeenCalledWith('b.example')
})

test('what the game did to the list shows after it, and a change says what the page knew', async () => {
  const servers = [server('A')]
  const { native, play } = await showServers(servers)
  servers.push(server('Added in the game'))
  await play()
  expect(text()).toContain('Added in the game')
  await press('Remove')
  await act(async () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button')].at(-1)!.click())
  const { servers: left, known } = native.calls('save_servers')[0]!
  expect([left, known!].map(list => list.map(one => one.name))).toEqual([['Added in the game'], ['A', 'Added in the game']])
})

test('a change that cannot be saved does not stay in the list, and says why', async () => {
  const { native } = await showServers([server('Alpha')])
  native.answers.toggle_star = () => Promise.reject('no room for a star')
  await press('Star')
  expect(useUi.getState().error?.message).toBe('no room for a star')
  native.answers.save_servers = () => Promise.reject('disk full')
  await press('Remove')
  await act(async () => [...document.querySelectorAll<HTMLElement>('[role=dialog] button')].at(-1)!.click())
  expect(document.querySelector('[data-scrolls]')?.textContent).toContain('Alpha')
  expect(useUi.getState().error?.message).toBe('disk full')
})

test('the list can be searched and starred, and a server joined', async () => {
  const { native, onQuickPlay } = await showServers([server('Alpha'), server('Beta')])
  await enter('Search servers…', 'BETA')
  expect(text()).not.toContain('Alpha')
  expect(document.querySelector('[title="Move up"]')).toBeNull()
  await press('Star')
  expect(native.calls('toggle_star')[0]).toMatchObject({ kind: 'servers', key: serverKey(server('Beta')) })
  await press('Join')
  expect(onQuickPlay).toHaveBeenCalledWith({ kind: 'server', ip: 'beta.example' })
})

test('a starred server keeps its star under a new name', async () => {
  const { native, saved } = await showServers([server('Alpha', { starred: true })])
  await press('Edit')
  await press('Refresh status') // its row is another one now
  await enter('Server name', 'Omega')
  await press('Save')
  expect(saved()).toEqual(['Omega'])
  const keys = native.calls('toggle_star').slice(-2).map(({ key }) => key)
  expect(keys).toEqual([serverKey({ name: 'Alpha', ip: 'alpha.example' }), serverKey({ name: 'Omega', ip: 'alpha.example' })])
})

test('a form that is opened while the last one closes is a new one, and stays', async () => {
  await showServers([server('Alpha')])
  await press('Edit')
  await enter('Server name', 'Omega')
  await press('Cancel')
  await press('Edit')
  await act(() => new Promise(closed => setTimeout(closed, 250)))
  expect((control('Server name') as HTMLInputElement).value).toBe('Alpha')
})

test('few servers are asked at once, and late answers of an earlier round do not show', async () => {
  const answers: ReturnType<typeof deferred<ServerStatus>>[] = []
  const many = Array.from({ length: 20 }, (_, i) => server(`S${i}`))
  await showServers(many, () => {
    const answer = deferred<ServerStatus>()
    answers.push(answer)
    return answer.promise
  })
  const first = answers.length
  expect(first).toBeLessThanOrEqual(16)
  await press('Refresh status')
  expect(answers.length).toBe(2 * first)
  await act(async () => answers[0]!.resolve({ ...online, motd: 'late' }))
  expect(text()).not.toContain('late')
  await act(async () => answers[first]!.resolve({ ...online, motd: 'fresh' }))
  expect(text()).toContain('fresh')
})
