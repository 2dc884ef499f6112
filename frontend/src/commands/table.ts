import { showView, type ViewId } from '../state/ui'
import { contentCommands, modpackCommands } from './contentCommands'
import type { Command, CommandTable } from './grammar'
import { instanceCommands } from './instanceCommands'
import { appCommands, settingsCommands } from './launcherCommands'
import { options } from './lookups'
import { serverCommands, worldCommands } from './placeCommands'
import { accountCommands, skinCommands } from './playerCommands'

const views: [ViewId, label: string, keywords: string][] = [
  ['play', 'Play', 'home launch'],
  ['instances', 'Instances', 'packs list'],
  ['mods', 'Content', 'mods resourcepacks shaders'],
  ['worlds', 'Worlds', 'saves singleplayer'],
  ['servers', 'Servers', 'multiplayer'],
  ['skin', 'Skin', 'appearance cape'],
  ['screenshots', 'Screenshots', 'images'],
  ['settings', 'Settings', 'preferences options'],
]
const viewIds = views.map(([id]) => id)

/** One for each view, for the palette's list. */
const shortcuts = views.map<Command>(([id, label, keywords]) => ({
  path: [`open:${id}`],
  group: 'Navigate',
  summary: `Open ${label}`,
  keywords: `${label} ${keywords} go to tab`,
  run: () => showView(id),
}))

/** Every command, in the order in which the palette lists them. */
export const commandTable: CommandTable = [
  {
    path: ['go'],
    group: 'Navigate',
    summary: 'Go to a view',
    keywords: 'navigate open tab view',
    args: [{ name: 'view', required: true, description: 'view to open', suggest: options(viewIds) }],
    run(get) {
      const view = viewIds.find(id => id === get('view').toLowerCase())
      if (!view) throw `Unknown view "${get('view')}". Options: ${viewIds.join(', ')}`
      showView(view)
    },
  },
  ...shortcuts,
  ...instanceCommands,
  ...contentCommands,
  ...modpackCommands,
  ...worldCommands,
  ...serverCommands,
  ...skinCommands,
  ...accountCommands,
  ...settingsCommands,
  ...appCommands,
  {
    path: ['help'],
    group: 'Help',
    summary: 'Browse every command',
    keywords: 'commands usage cheatsheet list ? what can you do',
    args: [{ name: 'area', description: 'optional: filter by area or keyword' }],
    run: () => 'Type / to browse commands · Tab to complete · Enter to run',
  },
]
