import { worldActions } from '../features/worlds/useWorldActions'
import type { ServerEntry, WorldInfo } from '../native/records'
import { call } from '../native/transport'
import { forgetTarget } from '../state/instances'
import { askAgain } from '../state/useNative'
import { showView } from '../state/ui'
import { Told } from '../state/work'
import type { CommandContext } from './context'
import type { Argument, Command } from './grammar'
import { findByName, play, selectedInstance, suggest, type Kind } from './lookups'

export const worldKind: Kind<WorldInfo> = { what: 'world', name: ({ name }) => name }
export const serverKind: Kind<ServerEntry> = { what: 'server', name: ({ name }) => name }

const worldsOf = (instanceId: string) => call('list_worlds', { instanceId })
const serversOf = (instanceId: string) => call('list_servers', { instanceId })

const worldArgument: Argument = {
  name: 'world',
  required: true,
  description: 'world name',
  suggest: async () => suggest(worldKind, await worldsOf(selectedInstance().id), ({ folder }) => folder),
}
const serverArgument: Argument = {
  name: 'server',
  required: true,
  description: 'server name',
  suggest: async () => suggest(serverKind, await serversOf(selectedInstance().id), ({ ip }) => ip),
}

async function findWorld(text: string) {
  const instance = selectedInstance()
  return { instance, world: findByName(worldKind, await worldsOf(instance.id), text) }
}
async function findServer(text: string) {
  const instance = selectedInstance()
  return { instance, server: findByName(serverKind, await serversOf(instance.id), text) }
}

const counted = (count: number, what: string) => `${count} ${what}${count === 1 ? '' : 's'}`

/** What the worlds' view does, with its toasts. */
const actionsOn = (instanceId: string, { say }: CommandContext) =>
  worldActions(say, instanceId, () => askAgain(`worlds:${instanceId}`), folder =>
    forgetTarget(instanceId, target => target.kind === 'world' && target.folder === folder),
  )

export const worldCommands: Command[] = [
  {
    path: ['world', 'list'],
    group: 'World',
    summary: 'Show singleplayer worlds',
    keywords: 'saves ls browse',
    async run() {
      const { id, name } = selectedInstance()
      const worlds = await worldsOf(id)
      showView('worlds')
      return `${counted(worlds.length, 'world')} in ${name}`
    },
  },
  {
    path: ['world', 'play'],
    group: 'World',
    summary: 'Launch directly into a world',
    keywords: 'open join singleplayer',
    args: [worldArgument],
    async run(get, context) {
      const { instance, world } = await findWorld(get('world'))
      play(context, instance, { kind: 'world', folder: world.folder })
      return `Launching into ${world.name}…`
    },
  },
  {
    path: ['world', 'backup'],
    group: 'World',
    summary: 'Back up a world',
    keywords: 'save copy zip archive',
    args: [worldArgument],
    async run(get, context) {
      const { instance, world } = await findWorld(get('world'))
      if (!(await actionsOn(instance.id, context).backUp(world))) throw new Told()
    },
  },
  {
    path: ['world', 'delete'],
    group: 'World',
    summary: 'Delete a world',
    keywords: 'remove destroy',
    args: [worldArgument],
    async run(get, context) {
      const { instance, world } = await findWorld(get('world'))
      const { say, confirm } = context
      const text = say('worlds.deleteBody', { name: world.name })
      await confirm({ title: say('worlds.deleteTitle'), text, confirm: say('common.delete'), danger: true })
      if (!(await actionsOn(instance.id, context).remove(world))) throw new Told()
    },
  },
]

export const serverCommands: Command[] = [
  {
    path: ['server', 'list'],
    group: 'Server',
    summary: 'Show saved servers',
    keywords: 'multiplayer ls browse',
    async run() {
      const { id, name } = selectedInstance()
      const servers = await serversOf(id)
      showView('servers')
      return `${counted(servers.length, 'server')} in ${name}`
    },
  },
  {
    path: ['server', 'join'],
    group: 'Server',
    summary: 'Launch & join a server',
    keywords: 'connect play multiplayer',
    args: [serverArgument],
    async run(get, context) {
      const { instance, server } = await findServer(get('server'))
      play(context, instance, { kind: 'server', ip: server.ip })
      return `Joining ${server.name}…`
    },
  },
  {
    path: ['server', 'ping'],
    group: 'Server',
    summary: 'Ping a server',
    keywords: 'status online players',
    args: [serverArgument],
    async run(get) {
      const { server } = await findServer(get('server'))
      const { online, players_online, players_max, ping_ms } = await call('ping_server', { address: server.ip })
      if (!online) throw `${server.name} is offline.`
      return `${server.name}: ${players_online}/${players_max} online · ${ping_ms}ms`
    },
  },
]
