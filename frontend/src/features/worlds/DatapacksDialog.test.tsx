import { act } from 'react'
import { expect, test } from 'vitest'
import { worlds } from '../../../dev/places'
import { deferred, stubNative } from '../../../dev/stubNative'
import { press, showPage } from '../../../dev/testPage'
import type { DatapackInfo } from '../../native/records'
import { DatapacksDialog } from './DatapacksDialog'

const datapack = (name: string): DatapackInfo => ({
  filename: `${name}.zip`,
  name,
  enabled: true,
  is_dir: false,
  size_bytes: 1,
  source: 'modrinth',
  project_id: name,
  version_id: '1',
})

test('a datapack that arrives leaves the page of another one open', async () => {
  const installed = deferred<null>()
  stubNative({
    list_datapacks: () => [datapack('Lanterns'), datapack('Bridges')],
    content_detail: () => ({ description: '', downloads: 0 }),
    content_versions: () => [{ version_id: '2', version_number: '2.0', game_versions: [], loaders: [] }],
    install_datapack: () => installed.promise,
  })
  await showPage(<DatapacksDialog instanceId="a" world={worlds[0]!} onClose={() => {}} />)
  await press('Lanterns')
  await press('Switch')
  await press('Back')
  await press('Bridges')
  await act(async () => installed.resolve(null))
  expect(document.querySelector('[role=dialog]')!.textContent).toContain('2.0')
})

test('a removed datapack is gone at once, before another click can hit the next one', async () => {
  stubNative({ list_datapacks: () => [datapack('Lanterns'), datapack('Bridges')], remove_datapack: () => deferred().promise })
  await showPage(<DatapacksDialog instanceId="b" world={worlds[0]!} onClose={() => {}} />)
  await press('Remove')
  expect(document.querySelector('[role=dialog] ul')!.textContent).not.toContain('Lanterns')
})
