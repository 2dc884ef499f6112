import { expect, test } from 'vitest'
import { daysAgo } from './ago'
import { loadLanguages, pseudoLocalize, translate, type TextKey } from './translate'

test.each([
  [undefined, 'Installed {name}'],
  [{ name: 'A {name}' }, 'Installed A {name}'],
  [{ other: 1 }, 'Installed {name}'],
])('values %j are filled in once', (vars, text) => {
  expect(translate('page.installedInstance', { vars })).toBe(text)
})

test('what is missing shows in English, or as its key', () => {
  expect(translate('common.cancel', { locale: 'xx' })).toBe('Cancel')
  expect(translate('common.nothing' as TextKey)).toBe('common.nothing')
})

test('pseudo mode leaves placeholders and signs alone', () => {
  expect(pseudoLocalize('Update v{version} found - 12 é…')).toBe('Xxxxxx x{version} xxxxx - xx é…')
  expect(pseudoLocalize('Open {brace')).toBe('Xxxx {brace')
  expect(translate('page.installedInstance', { pseudo: true, vars: { name: 'Pack' } })).toBe('Xxxxxxxxx Pack')
})

test('languages are offered once they are far enough', () => {
  const source = { a: { one: '1', two: '2', three: { x: '3' } }, b: { four: '4', five: '5' } }
  const { tables, languages } = loadLanguages(source, {
    nl: { a: { one: 'een', two: 'twee', three: { x: ' ' } }, b: { four: 'vier', five: '' } },
    fr: { a: { one: 'un', two: 'deux', three: { x: 'trois' } }, b: { four: 'quatre', five: 'cinq' } },
    de: { a: { one: 'eins', two: 'zwei' } },
  })
  expect(languages.map(({ id, complete }) => [id, complete])).toEqual([
    ['en', true],
    ['fr', true],
    ['nl', false],
  ])
  expect([...tables.get('nl')!.keys()]).toEqual(['a.one', 'a.two', 'b.four'])
})

test.each([
  ['2026-06-15T00:10:00', 'today'],
  ['2026-06-14T23:50:00', 'yesterday'],
  ['2026-05-20T12:00:00', '3 weeks ago'],
  ['2025-01-01T12:00:00', 'last year'],
  ['2027-01-01T12:00:00', 'today'], // a clock that was set back
  ['soon', null],
])('%s was %s', (date, words) => expect(daysAgo(date, 'en-PT', new Date('2026-06-15T01:00:00'))).toBe(words))

test.each([
  [1, 'Install with 1 extra'],
  [2, 'Install with 2 extras'],
])('%i of something', (count, text) => expect(translate('optionalMods.installWithExtras', { vars: { count } })).toBe(text))
