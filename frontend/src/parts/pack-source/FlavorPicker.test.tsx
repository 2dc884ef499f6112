import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { stubNative } from '../../../dev/stubNative'
import { press, showPage } from '../../../dev/testPage'
import { useToasts } from '../../state/toasts'
import { ErrorBanner } from '../../ui/ErrorBanner'
import { ChangeFlavors } from './ChangeFlavors'
import { FlavorPicker } from './FlavorPicker'

test('of endless choices the first show, with the one that holds, and how many there are besides', async () => {
  const choices = Array.from({ length: 300_000 }, (_, at) => ({ id: `c${at}`, name: `Choice ${at}`, description: null, default: at === 250_000 }))
  const confirm = vi.fn()
  await showPage(<FlavorPicker title="Pack" groups={[{ id: 'g', name: 'Size', description: null, side: 'both', choices }]} onBack={() => {}} onConfirm={confirm} />)
  const shown = () => [...document.querySelectorAll('[role=radio]')]
  expect(shown()).toHaveLength(101)
  expect(shown().at(-1)!.textContent).toBe('Choice 250000')
  await press('Show more (299899 left)')
  expect(shown()).toHaveLength(201)
  await press('Install')
  expect(confirm).toHaveBeenCalledWith(['c250000'])
})

test('a pack without flavours says so, and one that cannot be read says why', async () => {
  const native = stubNative({ inspect_packwiz_flavors: () => [] })
  const pack = { kind: 'packwiz', url: 'https://packs.example/pack.toml', unsup: true } as const
  await showPage(
    <>
      <ErrorBanner place="play" />
      <ChangeFlavors instance={instance({ id: 'a', name: 'A', pack })} />
    </>,
  )
  const eventually = (attempt: () => void) =>
    vi.waitFor(async () => {
      await act(async () => {})
      attempt()
    }, 20_000) // its code is read first
  await press('Change flavors')
  await eventually(() => expect(useToasts.getState().toasts).toMatchObject([{ message: 'This pack has no unsup flavor groups to change.' }]))
  native.answers.inspect_packwiz_flavors = () => Promise.reject('the server is down')
  await press('Change flavors')
  await eventually(() => expect(document.querySelector('[role=alert]')?.textContent).toBe('the server is down'))
})
