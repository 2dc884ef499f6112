import type { QuickPlay } from '../native/records'
import { call } from '../native/transport'
import { moveToTrash } from '../parts/moveToTrash'
import { loaderLabel } from '../parts/version-picker/loaders'
import { deleteInstance, patchInstance, selectInstance, useInstances } from '../state/instances'
import { stopGame, useOperations } from '../state/operations'
import { getSettings } from '../state/settings'
import { showView } from '../state/ui'
import { Told } from '../state/work'
import type { Command } from './grammar'
import { instanceKeys } from './keys'
import { findByName, instanceArgument, options, play, requireIdle, resolveInstance } from './lookups'
import { serverKind, worldKind } from './placeCommands'

const group = 'Instance'
const args = [instanceArgument]
const keyNames = ['name', 'max-memory', 'min-memory', 'java-path', 'java-policy', 'resolution', 'jvm-args', 'notes']

async function findTarget(instanceId: string, world: string, server: string): Promise<QuickPlay | null> {
  if (server !== '') return { kind: 'server', ip: findByName(serverKind, await call('list_servers', { instanceId }), server).ip }
  if (world !== '') return { kind: 'world', folder: findByName(worldKind, await call('list_worlds', { instanceId }), world).folder }
  return null
}

export const instanceCommands: Command[] = [
  {
    path: ['instance', 'list'],
    group,
    summary: 'Show all instances',
    keywords: 'instances packs ls browse',
    run() {
      showView('instances')
      const count = useInstances.getState().instances.length
      return `${count} ${count === 1 ? 'instance' : 'instances'}`
    },
  },
  {
    path: ['instance', 'launch'],
    group,
    summary: 'Launch an instance (optionally into a world/server)',
    keywords: 'play start run boot',
    args: [
      instanceArgument,
      { name: 'world', flag: true, description: 'join a singleplayer world' },
      { name: 'server', flag: true, description: 'join a server' },
    ],
    async run(get, context) {
      const instance = resolveInstance(get('instance'))
      play(context, instance, await findTarget(instance.id, get('world'), get('server')))
      return `Launching ${instance.name}…`
    },
  },
  {
    path: ['instance', 'stop'],
    group,
    summary: 'Stop a running instance',
    keywords: 'kill quit close',
    args,
    run(get) {
      const { id, name } = resolveInstance(get('instance'))
      const { running, stopped } = useOperations.getState()
      if (!running.has(id)) throw `${name} isn't running.`
      stopGame(id)
      return stopped.has(id) ? `Ending ${name} at once.` : `Stopping ${name}…`
    },
  },
  {
    path: ['instance', 'select'],
    group,
    summary: 'Switch to an instance',
    keywords: 'switch use active',
    args,
    run(get) {
      const { id, name } = resolveInstance(get('instance'))
      selectInstance(id)
      showView('play')
      return `Switched to ${name}.`
    },
  },
  {
    path: ['instance', 'create'],
    group,
    summary: 'Add a new instance',
    keywords: 'new add modpack import',
    run: (_, context) => context.open('add-instance'),
  },
  {
    path: ['instance', 'delete'],
    group,
    summary: 'Delete an instance',
    keywords: 'remove destroy',
    args,
    async run(get, { say, confirm }) {
      const instance = resolveInstance(get('instance'))
      const { id, name, featured } = instance
      if (featured) throw `${name} is a featured instance and can't be deleted.`
      requireIdle(instance)
      const text = say('instances.deleteBody', { name })
      await confirm({ title: say('instances.deleteTitle'), text, confirm: say('instances.delete'), danger: true })
      await moveToTrash([id], deleteInstance)
      return `Deleted ${name}.`
    },
  },
  {
    path: ['instance', 'open'],
    group,
    summary: "Open an instance's game folder",
    keywords: 'folder files explorer finder directory',
    args,
    run: async get => void (await call('open_dir', { instanceId: resolveInstance(get('instance')).id, sub: null })),
  },
  {
    path: ['instance', 'info'],
    group,
    summary: 'Show instance details',
    keywords: 'details about version',
    args,
    run(get) {
      const { name, loader, minecraft_version, max_memory_mb, modpack_locked } = resolveInstance(get('instance'))
      const memory = max_memory_mb === null ? 'default' : `${max_memory_mb}MB`
      return `${name} - ${loaderLabel(loader)} ${minecraft_version}, RAM ${memory}, ${modpack_locked ? 'locked' : 'unlocked'}`
    },
  },
  {
    path: ['instance', 'set'],
    group,
    summary: 'Change an instance setting',
    keywords: 'config memory ram java resolution rename notes',
    args: [
      instanceArgument,
      { name: 'key', required: true, description: 'setting to change', suggest: options(keyNames) },
      { name: 'value', required: true, description: 'new value' },
    ],
    async run(get) {
      const instance = resolveInstance(get('instance'))
      const key = get('key')
      const settings = getSettings()
      const change = settings && keyNames.includes(key) && instanceKeys(settings)[key]
      if (!change) throw `Unknown key "${key}". Options: ${keyNames.join(', ')}`
      if (!(await patchInstance(instance.id, change(get('value'), instance)))) throw new Told()
      return `${instance.name}: set ${key}.`
    },
  },
]
