import { expect, test, vi } from 'vitest'
import { stubNative } from '../../../dev/stubNative'
import { showPage } from '../../../dev/testPage'
import type { BlockedFile, InstalledMod, Instance } from '../../native/records'
import { UpdatePackDialog } from './UpdatePackDialog'

test('an update asks for the files that are not there: new, deleted, and only of chosen parts', async () => {
  const file = (project_id: string, required = true) =>
    ({ id: project_id, project_id, file_id: '1', required, filename: `${project_id}.jar`, name: project_id, url: '', sha1: null }) as BlockedFile
  const mod = (project_id: string, missing?: boolean) => ({ project_id, version_id: '1', enabled: false, missing }) as InstalledMod
  stubNative({
    preflight_modpack: () => ({
      optional: [],
      blocked: [file('new'), file('off'), file('deleted'), file('chosen', false), file('declined', false)],
    }),
    list_mods: () => [mod('off'), mod('deleted', true)],
    scan_manual_mods: ({ wanted }) => wanted.map(({ filename }) => [filename, `/downloads/${filename}`]),
    cancel_op: () => null,
  })
  const onUpdate = vi.fn()
  await showPage(
    <UpdatePackDialog
      instance={{ id: 'a', name: 'A', optional_mods: ['chosen:0'] } as Instance}
      source="curseforge"
      projectId="p"
      versionId="1"
      downloadFolders={['/downloads']}
      onDownloadFoldersChange={() => {}}
      onUpdate={onUpdate}
      onClose={() => {}}
    />,
  )
  await vi.waitFor(() => expect(onUpdate).toHaveBeenCalled(), 20_000)
  expect(onUpdate.mock.lastCall![0].map(([name]: string[]) => name)).toEqual(['new.jar', 'deleted.jar', 'chosen.jar'])
})
