import { expect, test, vi } from 'vitest'
import { press, showPage } from '../../dev/testPage'
import { ErrorBoundary } from './ErrorBoundary'

test('a part that cannot be drawn leaves the others, and can be tried again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let broken = true
  const Part = () => {
    if (broken) throw new Error('no such picture')
    return 'drawn'
  }
  await showPage(
    <>
      <p>beside it</p>
      <ErrorBoundary>
        <Part />
      </ErrorBoundary>
    </>,
  )
  expect(document.body.textContent).toContain('beside it')
  expect(document.body.textContent).toContain('no such picture')
  broken = false
  await press('Try again')
  expect(document.body.textContent).toContain('drawn')
})
