import { expect, test } from 'vitest'
import type { InstalledMod } from '../../native/records'
import { filterMods, findDuplicates, noFilters, type Filters } from './content'

const mod = (filename: string, fields: Partial<InstalledMod> = {}) =>
  ({ name: filename, filename, category: 'mods', enabled: true, managed: false, source: 'local', title: null, ...fields }) as InstalledMod

const mods = [
  mod('lamps-1.0.jar', { title: 'Evening Lamps', source: 'modrinth', managed: true }),
  mod('old.jar', { enabled: false }),
  mod('soft.zip', { category: 'shaderpacks', source: 'curseforge' }),
]

test.each<[Partial<Filters>, string[]]>([
  [{}, ['lamps-1.0.jar', 'old.jar', 'soft.zip']],
  [{ category: 'shaderpacks' }, ['soft.zip']],
  [{ text: ' EVENING ' }, ['lamps-1.0.jar']],
  [{ text: 'jar', origin: 'user' }, ['old.jar']],
  [{ source: 'local', status: 'enabled' }, []],
])('filter %j', (filters, found) =>
  expect(filterMods(mods, { ...noFilters, ...filters }).map(({ filename }) => filename)).toEqual(found),
)

test.each([
  [['lamps-1.0.jar', 'lamps-1.1.jar'], true],
  [['Lamps_mc1.20.1-v2.jar', 'lamps 3.jar'], true],
  [['lamps-fabric.jar', 'lamps-forge.jar'], false],
  [['1.0.jar', '2.0.jar'], false],
])('%j twice: %s', (names, twice) => expect(findDuplicates(names.map(name => mod(name)))).toEqual(twice ? [names] : []))

test('what is off, or goes by one name, is not there twice', () => {
  expect(findDuplicates([mod('a-1.jar'), mod('a-2.jar', { enabled: false })])).toEqual([])
  expect(findDuplicates([mod('a-1.jar', { title: 'A' }), mod('a-2.jar', { title: 'A' })])).toEqual([])
})
