import { expect, test } from 'vitest'
import { settings } from '../../dev/fixtures'
import { stubNative } from '../../dev/stubNative'
import type { InstanceFolder } from '../native/records'
import { changeFolders, flushSettings, getSettings, patchSettings, receiveSettings } from './settings'

test('a folder that an import has just made outlives a change of settings and of other folders', async () => {
  const folder = (id: string): InstanceFolder => ({ id, name: id, color: null, collapsed: false })
  let stored = { ...settings, instance_folders: [folder('a')] }
  stubNative({ get_settings: () => stored, save_settings: ({ changes }) => ((stored = { ...stored, ...changes }), null) })
  receiveSettings(stored)
  stored = { ...stored, instance_folders: [folder('a'), folder('imported')] }

  void patchSettings({ theme: 'moss' })
  await flushSettings()
  expect(stored.instance_folders.map(one => one.id)).toEqual(['a', 'imported'])

  await changeFolders(all => all.filter(one => one.id !== 'a'))
  expect(stored).toMatchObject({ theme: 'moss', instance_folders: [folder('imported')] })
  expect(getSettings()).toEqual(stored)
})
