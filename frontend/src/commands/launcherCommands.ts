import { copyText, logPasteName } from '../native/links'
import type { LauncherSettings } from '../native/records'
import { call } from '../native/transport'
import { lookForUpdate, openDownloadPage } from '../state/updates'
import { getSettings, patchSettings } from '../state/settings'
import { themeAccent, themes } from '../theme/themes'
import { Told } from '../state/work'
import type { Command } from './grammar'
import { settingsKeys } from './keys'
import { options, selectedInstance } from './lookups'

const keyNames = Object.keys(settingsKeys)
const findKey = (name: string) => (keyNames.includes(name) ? settingsKeys[name] : undefined)
const keyArgument = { name: 'key', required: true, description: 'setting key', suggest: options(keyNames) }

function loadedSettings() {
  const settings = getSettings()
  if (!settings) throw 'The settings are not loaded yet.'
  return settings
}

async function save(fields: Partial<LauncherSettings>) {
  loadedSettings()
  if (!(await patchSettings(fields))) throw new Told()
}

const shortName = (themeId: string) => themeId.replace('ambrel-', '')
const themeNames = themes.map(({ id }) => shortName(id))

export const settingsCommands: Command[] = [
  {
    path: ['settings', 'set'],
    group: 'Settings',
    summary: 'Change a launcher setting',
    keywords: 'config preference option',
    args: [keyArgument, { name: 'value', required: true, description: 'new value' }],
    async run(get) {
      const key = findKey(get('key'))
      if (!key) throw `Unknown key. Try one of: ${keyNames.slice(0, 8).join(', ')}…`
      await save(key.change(get('value'), loadedSettings()))
      return `Set ${get('key')} = ${get('value')}.`
    },
  },
  {
    path: ['settings', 'get'],
    group: 'Settings',
    summary: 'Read a launcher setting',
    keywords: 'show value config',
    args: [keyArgument],
    run(get) {
      const key = findKey(get('key'))
      if (!key) throw `Unknown key "${get('key')}".`
      return `${get('key')} = ${JSON.stringify(loadedSettings()[key.field])}`
    },
  },
  {
    path: ['theme'],
    group: 'Settings',
    summary: 'Set the theme',
    keywords: 'appearance dark light grey ocean mocha nord rose color mode',
    args: [{ name: 'theme', required: true, description: 'theme name', suggest: options(themeNames) }],
    async run(get) {
      const name = get('theme')
      const theme = themes.find(({ id }) => id === name || shortName(id) === name.toLowerCase())?.id
      if (!theme) throw `Unknown theme. Try: ${themeNames.join(', ')}`
      await save({ theme, accent_color: themeAccent(theme) })
      return `Theme set to ${name}.`
    },
  },
  {
    path: ['accent'],
    group: 'Settings',
    summary: "Set the accent color (hex or 'default')",
    keywords: 'color highlight tint',
    args: [{ name: 'color', required: true, description: "#rrggbb or 'default'" }],
    async run(get) {
      const text = get('color').trim()
      if (text.toLowerCase() === 'default') {
        await save({ accent_color: null })
        return 'Accent reset to default.'
      }
      const accent_color = `#${text.replace(/^#/, '')}`
      if (!/^#[0-9a-f]{6}$/i.test(accent_color)) throw 'Expected a #rrggbb hex color.'
      await save({ accent_color })
      return `Accent set to ${accent_color}.`
    },
  },
]

export const appCommands: Command[] = [
  {
    path: ['app', 'check-update'],
    group: 'Launcher',
    summary: 'Check for a launcher update',
    keywords: 'version upgrade',
    async run() {
      const { available, version, current_version } = await lookForUpdate()
      return available ? `Update available: v${version} (run /app update)` : `Up to date (v${current_version}).`
    },
  },
  {
    path: ['app', 'update'],
    group: 'Launcher',
    summary: 'Open the download page of a newer version',
    keywords: 'upgrade install',
    async run() {
      const { available, version } = await lookForUpdate()
      if (!available) return 'Already up to date.'
      await openDownloadPage()
      return `The download page of v${version} opens in your browser.`
    },
  },
  {
    path: ['app', 'restart'],
    group: 'Launcher',
    summary: 'Restart the launcher',
    keywords: 'reload reboot',
    run: async () => void (await call('restart_app')),
  },
  {
    path: ['app', 'about'],
    group: 'Launcher',
    summary: 'About Vornick Launcher',
    keywords: 'version credits info',
    run: (_, context) => context.open('about'),
  },
  {
    path: ['app', 'view-log'],
    group: 'Launcher',
    summary: 'Open the log viewer',
    keywords: 'console output crash logs',
    run: (_, context) => context.viewLog(selectedInstance().id),
  },
  {
    path: ['app', 'upload-log'],
    group: 'Launcher',
    summary: `Upload the latest log to ${logPasteName}`,
    keywords: 'share paste crash',
    async run() {
      const { url } = await call('upload_log', { instanceId: selectedInstance().id })
      return `Log uploaded${(await copyText(url)) ? ' (link copied)' : ''}: ${url}`
    },
  },
  {
    path: ['app', 'install-cli'],
    group: 'Launcher',
    summary: 'Install the `Vornick` command-line tool',
    keywords: 'cli terminal shell command path',
    run: async () => `CLI installed: ${await call('install_cli')}`,
  },
  {
    path: ['app', 'version'],
    group: 'Launcher',
    summary: 'Show the launcher version',
    keywords: 'about build number release',
    run: async () => `Vornick Launcher ${await call('app_version')}`,
  },
]
