import { act, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { deferred } from '../../../dev/stubNative'
import { showPage } from '../../../dev/testPage'
import type { FilterOptions, SearchFilters, SearchHit } from '../../native/records'
import { ageOf, countFilters, dateOf, noFilters, presetOf, shortNumber } from './browse'
import { useBrowse, type Browse, type BrowseSource } from './useBrowse'

test.each([
  [999, '999'],
  [1000, '1.0K'],
  [1500, '1.5K'],
  [1_000_000, '1.0M'],
  [2_500_000, '2.5M'],
])('%i downloads read %s', (count, text) => expect(shortNumber(count)).toBe(text))

const now = Date.parse('2026-06-15T12:00:00Z')
test.each([
  ['2026-06-15T01:00:00Z', { key: 'browse.today', count: 0 }],
  ['2027-01-01T00:00:00Z', { key: 'browse.today', count: 0 }],
  ['2026-05-17T00:00:00Z', { key: 'browse.daysAgo', count: 29 }],
  ['2026-05-01T00:00:00Z', { key: 'browse.monthsAgo', count: 1 }],
  ['2025-05-11T00:00:00Z', { key: 'browse.yearsAgo', count: 1 }],
  ['soon', null],
  [null, null],
])('the age of %s', (date, age) => expect(ageOf(date, now)).toEqual(age))

test('filters are counted, and a date is found again among the presets', () => {
  const all: SearchFilters = {
    categories: ['magic', 'quests'],
    sort: 'newest',
    gameVersions: ['1.21'],
    loaders: [],
    environment: 'client',
    openSource: true,
    license: 'mit',
    updatedAfter: 1,
    createdAfter: 1, // not in the panel
    allowAnyVersion: false,
    allowAnyLoader: true,
  }
  expect(countFilters(noFilters)).toBe(0)
  expect(countFilters(all)).toBe(9)
  const yesterday = now / 1000 - 86_400
  for (const preset of ['any', 'week', 'month', 'quarter', 'year'] as const)
    expect(presetOf(dateOf(preset, yesterday), now / 1000)).toBe(preset)
})

const hits = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, i) => ({ source: 'modrinth', project_id: `p${from + i}` }) as SearchHit)
const wait = (time: number) => act(() => vi.advanceTimersByTimeAsync(time))

async function showBrowse(answers: (() => Promise<SearchHit[]>)[], start = 'test:mod', firstVersions = ['1.20.1']) {
  vi.useFakeTimers()
  const search = vi.fn<BrowseSource['search']>(() => answers.shift()!())
  const loadOptions = vi.fn(async () => ({ gameVersions: ['1.20.1'] }) as FilterOptions)
  loadOptions.mockResolvedValueOnce({ gameVersions: firstVersions } as FilterOptions)
  let browse!: Browse
  let setKey!: (key: string) => void
  function Place() {
    const [key, set] = useState(start)
    setKey = set
    browse = useBrowse({ key, search, loadOptions })
    return null
  }
  await showPage(<Place />)
  await wait(0)
  return { search, loadOptions, browse: () => browse, setKey: (key: string) => act(async () => setKey(key)) }
}

test('typing asks once, and only the newest question is answered', async () => {
  const slow = deferred<SearchHit[]>()
  const page = await showBrowse([async () => hits(0, 20), () => slow.promise, async () => hits(50, 51)])
  expect(page.browse().value).toHaveLength(20) // the popular ones, without a wait

  for (const query of ['s', 'sk', 'sky']) await act(async () => page.browse().setQuery(query))
  await wait(249)
  expect(page.search).toHaveBeenCalledTimes(1)
  await wait(1)
  expect(page.search.mock.calls[1]![0]).toBe('sky')
  expect(page.browse().value).toHaveLength(20) // they stay for as long as nothing better is known

  await act(async () => page.browse().setFilters({ sort: 'newest' }))
  await wait(250)
  await act(async () => slow.resolve(hits(0, 5)))
  expect(page.browse().value).toEqual(hits(50, 51))
})

test('the list goes on where it ended, without repeating hits, until a page is short', async () => {
  const page = await showBrowse([
    async () => hits(0, 20),
    () => Promise.reject('no network'),
    async () => hits(18, 38),
    async () => [],
  ])
  await act(() => page.browse().loadMore())
  expect(page.browse()).toMatchObject({ value: hits(0, 20), more: true, error: undefined })
  await act(() => page.browse().loadMore())
  expect(page.browse()).toMatchObject({ value: hits(0, 38), more: true })
  await act(() => page.browse().loadMore())
  expect(page.browse()).toMatchObject({ value: hits(0, 38), more: false })
  expect(page.search.mock.calls.map(([, , offset]) => offset)).toEqual([0, 20, 20, 40])
})

test('another place starts over without filters, and its options are asked for once', async () => {
  const late = deferred<SearchHit[]>()
  const page = await showBrowse([() => late.promise, () => Promise.reject('search -> 503'), async () => hits(0, 1)], 'other:mod')
  await act(async () => page.browse().setFilters({ loaders: ['fabric'] }))
  await page.setKey('other:shader')
  await wait(0)
  await act(async () => late.resolve(hits(0, 20)))
  expect(page.browse()).toMatchObject({ value: undefined, error: { message: 'search -> 503' }, filters: noFilters })

  await page.setKey('other:mod')
  await wait(0)
  expect(page.browse()).toMatchObject({ value: hits(0, 1), error: undefined })
  expect(page.loadOptions).toHaveBeenCalledTimes(2)
})

test('options that could not be had are asked for again once a search succeeds', async () => {
  const page = await showBrowse([() => Promise.reject('no network'), async () => hits(0, 1)], 'offline:mod', [])
  expect(page.browse().options?.gameVersions).toEqual([])
  await act(() => page.browse().reload())
  expect(page.browse().options?.gameVersions).toEqual(['1.20.1'])
  expect(page.loadOptions).toHaveBeenCalledTimes(2)
})
