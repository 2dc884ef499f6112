import { expect, test, vi } from 'vitest'
import { stubNative } from '../../../dev/stubNative'
import { press, showPage } from '../../../dev/testPage'
import { VersionPicker } from './VersionPicker'

test('a list of versions that did not load is said to be missing, and can be asked for again', async () => {
  const native = stubNative({ minecraft_versions: () => Promise.reject('no network') })
  const setMc = vi.fn()
  await showPage(<VersionPicker loader="vanilla" mc="" setMc={setMc} loaderVersion="stable" setLoaderVersion={() => {}} />)
  const warning = () => document.querySelector('[role=alert]')?.textContent
  expect(warning()).toMatch('could not be loaded')

  native.answers.minecraft_versions = () => [{ id: '1.8.9', kind: 'release' }]
  await press('Try again')
  expect(warning()).toBeUndefined()
  expect(setMc).toHaveBeenCalledWith('1.8.9')
})
