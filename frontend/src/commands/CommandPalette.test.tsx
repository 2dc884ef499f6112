import { act } from 'react'
import { expect, test } from 'vitest'
import { stubNative } from '../../dev/stubNative'
import { enter, showPage } from '../../dev/testPage'
import { CommandPalette } from './CommandPalette'
import type { CommandContext } from './context'

test('a command is run once, however often Enter is pressed', async () => {
  const native = stubNative({ app_version: () => '1.0' })
  await showPage(<CommandPalette context={{} as CommandContext} onClose={() => {}} />)
  const field = document.querySelector('input')!
  await enter(field.ariaLabel!, '/app version')
  for (let times = 0; times < 2; ++times)
    await act(async () => void field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })))
  await act(() => new Promise(done => setTimeout(done, 20)))
  expect(native.calls('app_version')).toHaveLength(1)
})
