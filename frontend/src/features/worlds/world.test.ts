import { expect, test } from 'vitest'
import { worlds } from '../../../dev/places'
import { translate } from '../../i18n/translate'
import type { Translate } from '../../i18n/TranslationScope'
import { arrange, difficultyKey, formatLastPlayed, modeKey, noFilters } from './world'

const t: Translate = (key, vars) => translate(key, { locale: 'en', pseudo: false, ...(vars && { vars }) })
const minute = 60_000
const now = Date.parse('2026-06-15T12:00:00Z')

test.each([
  [0, 'Never played'],
  [now - 20_000, 'Just now'],
  [now - 59 * minute, '59m ago'],
  [now - 90 * minute, '1h ago'],
  [now - 47 * 60 * minute, '1d ago'],
  [now - 45 * 24 * 60 * minute, new Date(now - 45 * 24 * 60 * minute).toLocaleDateString()],
])('played at %i', (time, text) => expect(formatLastPlayed(t, time, now)).toBe(text))

test('starred worlds come first, then the last played; filters add up', () => {
  const [base, last, cloud] = worlds as [typeof worlds[0], typeof worlds[0], typeof worlds[0]]
  const some = [cloud, last, { ...cloud, folder: 'x', starred: true }, base]
  expect(arrange(some, noFilters).map(world => world.folder)).toEqual(['New World', 'x', 'Last chance', 'Cloud city'])
  expect(arrange(some, { text: ' CITY ', mode: '1', starred: true }).map(world => world.folder)).toEqual(['x'])
  expect(arrange(some, { ...noFilters, mode: '3' })).toEqual([])
})

test('what a world does not say has no name, and hardcore counts as its difficulty', () => {
  const world = worlds[0]!
  expect([-1, 0, 3, 4].map(modeKey)).toEqual([null, 'worlds.mode.survival', 'worlds.mode.spectator', null])
  expect(difficultyKey({ ...world, difficulty: -1 })).toBe(null)
  expect(difficultyKey({ ...world, hardcore: true })).toBe('worlds.hardcore')
})
