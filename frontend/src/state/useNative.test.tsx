import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { deferred } from '../../dev/stubNative'
import { useNative } from './useNative'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test('an answer shows only under its own key, and again at once when that comes back', async () => {
  const answers = { a: deferred<string>(), b: deferred<string>() }
  let shown: ReturnType<typeof useNative<string>>
  function View({ id }: { id: 'a' | 'b' }) {
    shown = useNative(`world:${id}`, () => answers[id].promise)
    return null
  }
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<View id="a" />))
  expect(shown!).toMatchObject({ value: undefined, loading: true })

  await act(async () => root.render(<View id="b" />))
  await act(async () => answers.a.resolve('late'))
  expect(shown!).toMatchObject({ value: undefined, loading: true })

  await act(async () => answers.b.reject('no such world'))
  expect(shown!).toMatchObject({ value: undefined, error: { message: 'no such world' }, loading: false })

  answers.a = deferred()
  await act(async () => root.render(<View id="a" />))
  expect(shown!).toMatchObject({ value: 'late', loading: true })
  act(() => root.unmount())
})
