import { expect, test } from 'vitest'
import { deferred, stubNative } from '../../dev/stubNative'
import { installContent, installDatapack } from './installContent'

const place = { instanceId: 'a', source: 'modrinth' }

test.each([
  ['mod', 'install_content_version', (projectId: string, versionId: string) => installContent({ ...place, name: 'Lamps', projectType: 'mod', projectId, versionId })],
  ['datapack', 'install_datapack', (projectId: string, versionId: string) => installDatapack({ ...place, world: 'Cave', projectId, versionId })],
] as const)('of two versions of a %s that are installed at once, the one that was chosen last comes last', async (_, command, install) => {
  const first = deferred<null>()
  const native = stubNative({ [command]: ({ versionId }: { versionId: string }) => (versionId === '1' ? first.promise : null) })
  const begun = () => native.calls(command).map(({ versionId }) => versionId)
  const refused = expect(install('lamps', '1')).rejects.toThrow('no such file')
  const last = install('lamps', '2')
  await install('doors', '3')
  expect(begun()).toEqual(['1', '3'])
  first.reject('no such file')
  await refused
  await last
  expect(begun()).toEqual(['1', '3', '2'])
})
