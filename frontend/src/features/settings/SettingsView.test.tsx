import { act } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { settings } from '../../../dev/fixtures'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, enter, press, showPage } from '../../../dev/testPage'
import type { JavaInfo, LauncherSettings } from '../../native/records'
import { flushSettings, patchSettings, receiveSettings, useSettings } from '../../state/settings'
import { SettingsView } from './SettingsView'

const Page = () => (
  <SettingsView
    settings={useSettings(state => state.settings)!}
    onSaveSettings={patchSettings}
    onShowChangelog={() => {}}
    onReplayTour={() => {}}
  />
)

const stored: LauncherSettings = { ...settings, default_max_memory_mb: 9216, theme: 'none of ours', accent_color: '#123456' }
const now = () => useSettings.getState().settings!

async function open(java_info = () => Promise.reject<JavaInfo>('')) {
  const native = stubNative({
    default_settings: () => settings,
    save_settings: () => null,
    java_info,
    forge_disconnect: () => null,
  })
  receiveSettings(stored)
  onTestFinished(() => act(async () => void (await flushSettings())))
  await showPage(<Page />)
  return native
}

test('every change is kept at once, within its bounds', async () => {
  await open()
  await enter('Width', '1920')
  expect(now().default_resolution).toEqual([1920, 720])
  await enter('Height', '99999')
  expect(now().default_resolution).toEqual([1920, 65535])
  await enter('Width', '')
  expect(now().default_resolution).toBeNull()
  await enter('Maximum memory (-Xmx)', '2000000')
  expect(now().default_max_memory_mb).toBe(16384)
  await enter('Maximum memory (-Xmx)', '')
  expect((control('Maximum memory (-Xmx)') as HTMLInputElement).value).toBe('16384')
  await enter('Pre-launch command', '  gamemoded ')
  expect(now().pre_launch_command).toBe('gamemoded')
  await enter('Pre-launch command', '  ')
  expect(now().pre_launch_command).toBeNull()
})

test('nothing moves when it is known which Java the computer has', async () => {
  const answer = deferred<JavaInfo>()
  await open(() => answer.promise)
  const parts = () => control('Which Java to use').closest('section')!.querySelectorAll('button, div, span').length
  const before = parts()
  await act(async () => answer.resolve({ system: null, runtimes: [] } as never))
  expect(parts()).toBe(before)
})

test('a theme brings its accent; an unknown one is left as it is', async () => {
  await open()
  await press('Launcher')
  expect((control('Match system') as HTMLInputElement).checked).toBe(true)
  expect(now().theme).toBe('none of ours')
  await press('Ocean')
  expect(now()).toMatchObject({ theme: 'ambrel-ocean', accent_color: '#06b6d4' })
  await press('OLED')
  expect(now()).toMatchObject({ theme: 'ambrel-dark', accent_color: null })
})

test('resetting everything asks first, disconnects the Git hosts, and keeps what the user has made', async () => {
  const native = await open()
  const own = { selected_instance: 'mine', instance_folders: [], last_version: '0.1' }
  await act(async () => void patchSettings(own))
  await press('Launcher')
  await press('Reset all to defaults')
  expect(now().default_max_memory_mb).toBe(9216)
  expect(document.activeElement?.textContent).toBe('Cancel') // a key held down does not confirm
  expect(native.calls('forge_disconnect')).toEqual([])
  await press('Confirm reset')
  expect(now()).toEqual({ ...settings, ...own })
  expect(native.calls('forge_disconnect')).toEqual([{ provider: 'github' }, { provider: 'gitlab' }])
})

test('the key for CurseForge, parallel downloads and watched folders', async () => {
  await open()
  await press('Launcher')
  await enter('CurseForge API key', ' $2a$10$mine ')
  expect(now().curseforge_api_key).toBe('$2a$10$mine')
  await enter('CurseForge API key', '  ')
  expect(now().curseforge_api_key).toBeNull()
  await act(async () => void patchSettings({ manual_download_folders: ['/a', '/b'], download_concurrency: 12 }))
  await press('Remove')
  expect(now().manual_download_folders).toEqual(['/b'])
})
