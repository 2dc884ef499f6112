import { expect, test } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { installContent } from './install'

test('of two versions of a mod that are installed at once, the one that was chosen last comes last', async () => {
  const first = deferred<null>()
  const native = stubNative({ install_content_version: ({ versionId }) => (versionId === '1' ? first.promise : null) })
  const install = (projectId: string, versionId: string) =>
    installContent({ instanceId: 'a', name: 'Lamps', projectId, projectType: 'mod', source: 'modrinth', versionId })
  const begun = () => native.calls('install_content_version').map(({ versionId }) => versionId)
  const refused = expect(install('lamps', '1')).rejects.toThrow('no such file')
  const last = install('lamps', '2')
  await install('doors', '3')
  expect(begun()).toEqual(['1', '3'])
  first.reject('no such file')
  await refused
  await last
  expect(begun()).toEqual(['1', '3', '2'])
})
