import { act, useEffect } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { showPage } from '../../dev/testPage'
import { usePages, type Pages } from './usePages'

let pages: Pages<string>
const ask = vi.fn<(question: string, offset: number) => Promise<string[]>>()

function Search({ question }: { question: string }) {
  const answer = usePages({ question, ask: offset => ask(question, offset), itemKey: item => item, pageSize: 2 })
  useEffect(() => void (pages = answer))
  return null
}

beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
})

test('what failed can be asked for again, a page as well as the question', async () => {
  ask.mockRejectedValueOnce('offline').mockResolvedValueOnce(['a', 'b']).mockRejectedValueOnce('slow').mockResolvedValueOnce(['b', 'c'])
  await showPage(<Search question="a" />)
  await act(() => vi.advanceTimersByTimeAsync(0))
  expect(pages).toMatchObject({ error: { message: 'offline' }, loading: false })
  await act(() => pages.reload())
  expect(pages).toMatchObject({ value: ['a', 'b'], error: undefined })
  await act(() => pages.loadMore())
  expect(pages).toMatchObject({ value: ['a', 'b'], more: true, moreError: { message: 'slow' } })
  await act(() => pages.loadMore())
  expect(pages).toMatchObject({ value: ['a', 'b', 'c'], moreError: undefined })
  // 'b' was on both pages; the third one begins after the fourth item all the same.
  ask.mockResolvedValueOnce(['d'])
  await act(() => pages.loadMore())
  expect(ask).toHaveBeenLastCalledWith('a', 4)
  expect(pages).toMatchObject({ value: ['a', 'b', 'c', 'd'] })
})
