import { expect, test } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { stubNative } from '../../../dev/stubNative'
import type { ModpackStatus } from '../../native/records'
import { askPackVersions } from './usePackVersion'

test('an update of a pack is offered where its game is surely not an older one', async () => {
  const games = ['26.1', '1.21.11', '1.21', '1.21-rc1', '1.21-pre1', '1.20.5', '24w14a', '1.20.4', '1.20.1']
  const cases: [now: string, next: string[], offline: boolean, later: boolean][] = [
    ['1.20.1', ['1.20.1', 'Client'], true, true],
    ['1.20.1', ['1.20.4', 'Client'], false, true],
    ['1.21.11', ['26.1'], false, true],
    ['26.1', ['1.21.11'], false, false],
    ['24w14a', ['1.20.5'], false, true],
    ['1.20.5', ['24w14a'], false, false],
    ['1.21-pre1', ['1.21-rc1'], false, true],
    ['1.20.4', ['1.21', '1.20.1'], false, false], // it is for one of them
    ['1.20.4', ['1.21-Snapshot'], false, false],
    ['combat-8c', ['1.21'], false, false],
  ]
  const native = stubNative({
    modpack_versions: ({ projectId }) => [
      { version_id: 'next', version_number: '2', game_versions: cases[Number(projectId)]![1] },
      { version_id: 'now', version_number: '1', game_versions: [] },
    ],
    minecraft_versions: () => Promise.reject('no network'),
  })
  const offered = () =>
    Promise.all(
      cases.map(async ([minecraft_version], index) => {
        const pack = { kind: 'modrinth', project_id: String(index), version_id: 'now' } as const
        const status = { installed_version: 'now', latest_version: 'now', update_available: false } as ModpackStatus
        return (await askPackVersions(instance({ id: 'a', name: 'A', minecraft_version, pack }), status)).hasUpdate
      }),
    )
  expect(await offered()).toEqual(cases.map(([, , offline]) => offline))
  native.answers.minecraft_versions = () => games.map(id => ({ id, kind: 'release' }))
  expect(await offered()).toEqual(cases.map(([, , , later]) => later))
})
