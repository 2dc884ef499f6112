import { act } from 'react'
import { expect, test } from 'vitest'
import { worlds } from '../../../dev/places'
import { stubNative } from '../../../dev/stubNative'
import { press, showPage } from '../../../dev/testPage'
import { ErrorBanner } from '../../ui/ErrorBanner'
import { WorldsView } from './WorldsView'

// The test's document has no layout, and cards are drawn where there is room for them.
for (const side of ['offsetHeight', 'clientHeight', 'offsetWidth', 'clientWidth'])
  Object.defineProperty(HTMLElement.prototype, side, { configurable: true, get: () => 400 })

test('nobody is asked about a deleted world when it comes back', async () => {
  const [world] = worlds
  let there = [{ ...world!, icon: false }]
  stubNative({ list_worlds: () => there, delete_world: () => void (there = []) })
  await showPage(<WorldsView instanceId="a" canPlay onQuickPlay={() => {}} onRemoved={() => {}} />)
  await press('More actions')
  await press('Delete world')
  await press('Delete')
  expect(document.querySelector('[role=dialog]')).toBeNull()
  there = [world!]
  await press('Refresh')
  await act(() => new Promise(done => setTimeout(done, 40)))
  expect(document.body.textContent).toContain(world!.name)
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

test('a backup that fails says why where the player looks, in words for them', async () => {
  const refuse = () => Promise.reject({ message: 'No space left on device', code: 'disk-full' })
  stubNative({ list_worlds: () => [{ ...worlds[0]!, icon: false }], backup_world: refuse })
  await showPage(
    <>
      <ErrorBanner place="play" />
      <WorldsView instanceId="full" canPlay onQuickPlay={() => {}} onRemoved={() => {}} />
    </>,
  )
  const told = () => [...document.querySelectorAll('[role=alert]')].map(alert => [alert.closest('[role=dialog]') !== null, alert.textContent])
  const reason = 'The disk is full. Free some space, then try again.'
  await press('More actions')
  await press('Back up now')
  expect(told()).toEqual([[false, reason]])
  await act(async () => document.querySelector<HTMLElement>('h3')!.click()) // its details
  await press('Back up')
  expect(told()).toEqual([[true, reason]])
})
