import { expect, test } from 'vitest'
import { flatten, loadLanguages, pseudoLocalize, translate, type TextKey } from './translate'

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
  const source = flatten({ a: { one: '1', two: '2', three: { x: '3' } }, b: { four: '4', five: '5' } })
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
