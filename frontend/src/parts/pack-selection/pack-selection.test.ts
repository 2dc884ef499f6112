import { expect, test } from 'vitest'
import type { ExportNode, ExportSelection, ExportTreeMod, FlavorGroupSpec, PackPart } from '../../native/records'
import { chosen, contentOf, draftOf, withArrivals, withChoice, withMode, type Content, type Draft } from './draft'
import { chosenRows, filesAt, flatten, shownRows } from './fileTree'
import { addChoice, addGroup, cleaned, published } from './flavors'

const file = (rel_path: string, usual = false, part: PackPart = usual ? 'included' : 'left_out'): ExportNode => ({
  rel_path,
  name: rel_path.split('/').at(-1)!,
  is_dir: false,
  size: 1,
  default_selected: usual,
  part,
  children: [],
})
const folder = (path: string, children: ExportNode[], usual = false) => ({ ...file(path, usual), is_dir: true, children })

const rows = flatten([
  folder('config', [file('config/lamps.toml'), folder('config/maps', [file('config/maps/a.json'), file('config/maps/b.json')])]),
  folder('empty', []),
  folder('scripts', [file('scripts/a.js', true)], true),
  file('options.txt'),
])

test('a folder tells whether all, some or none of its files are chosen', () => {
  const { chosen, partly } = chosenRows(rows, new Set(['config/maps/a.json', 'config/maps/b.json', 'options.txt']))
  expect([...partly]).toEqual(['config'])
  expect([...chosen]).toEqual(['config/maps', 'config/maps/a.json', 'config/maps/b.json', 'options.txt'])
  expect([...filesAt(rows, ['config/maps', 'empty', 'gone', 'options.txt'])]).toEqual(['config/maps/a.json', 'config/maps/b.json', 'options.txt'])
})

test('a search opens the folders of what it finds', () => {
  const shown = (open: string[], search = '') => shownRows(rows, new Set(open), search).map(row => row.path)
  expect(shown([])).toEqual(['config', 'empty', 'scripts', 'options.txt'])
  expect(shown(['config'])).toEqual(['config', 'config/lamps.toml', 'config/maps', 'empty', 'scripts', 'options.txt'])
  expect(shown([], ' B.JSON')).toEqual(['config', 'config/maps', 'config/maps/b.json'])
})

const mod = (path: string, enabled = true, part: PackPart = 'included'): ExportTreeMod => ({
  path,
  name: path,
  filename: path,
  category: 'mods',
  side: 'both',
  source: 'modrinth',
  project_id: 'p',
  version_id: 'v',
  enabled,
  part,
})
const selection: ExportSelection = { mods: [], files: ['scripts'], known_mods: [], optional: {}, flavor_groups: [], flavor_assignments: {} }
const content = (...mods: ExportTreeMod[]) => contentOf({ mods, files: [], selection })
const fresh = (of: Content, asks = false) => draftOf(of, { unsup: true, sign: false, sign_format: '' }, asks)
const lamps = 'mods/lamps-1.0.jar'
const maps = 'mods/maps-2.3.jar'

test('what leaves the page is what was ticked and unticked', () => {
  const content = contentOf({
    mods: [mod(lamps), mod(maps, false), mod('mods/own.jar', true, 'left_out')],
    files: [
      folder('config', [file('config/a')]),
      folder('mods', [file('mods/off.jar.disabled', true)], true),
      folder('scripts', [file('scripts/a', true), file('scripts/maybe', true, 'in_doubt')], true),
    ],
    selection: { ...selection, mods: ['mods/far.jar', 'mods/off.jar', lamps], files: ['scripts', 'kubejs'] },
  })
  const sent = (draft: Draft, files: string[], fields: Partial<Draft> = {}) => {
    const { ticked, unticked } = chosen({ ...draft, files: new Set(files), ...fields }, content, 'packwiz').ticks
    return { ticked, unticked }
  }
  const shared = fresh(content, true)
  const all = [...shared.files]
  expect(sent(shared, all)).toEqual({ ticked: [], unticked: [] })
  expect(sent(shared, ['mods/off.jar.disabled', 'scripts/a', 'config/a'])).toEqual({ ticked: ['config/a'], unticked: ['scripts/maybe'] })
  expect(sent(shared, ['mods/off.jar.disabled'])).toEqual({ ticked: [], unticked: ['scripts', 'scripts/a', 'scripts/maybe'] })
  // "Select none", and one more after that. What the other list has stays.
  const anew = { mods: new Set(['mods/own.jar']), dropped: content.selection.mods }
  expect(sent(shared, all, anew)).toEqual({ ticked: ['mods/own.jar'], unticked: [lamps, 'mods/far.jar', lamps] })
  // An export asks nothing: what may be private is not ticked, and that is the player's word.
  const exported = fresh(content)
  expect(sent(exported, [...exported.files])).toEqual({ ticked: [], unticked: ['scripts/maybe'] })
  expect(sent(exported, all)).toEqual({ ticked: ['scripts/maybe'], unticked: [] })
})

test('what comes while somebody chooses is taken as the core says, and nothing else changes', () => {
  const before = content(mod(lamps))
  const now = content(mod(lamps), mod(maps), mod('mods/own.jar', true, 'left_out'))
  expect([...withArrivals({ ...fresh(before), mods: new Set() }, before, now, fresh(now)).mods]).toEqual([maps])
})

const group = (name: string, choices: string[]): FlavorGroupSpec => ({
  id: `own-${name}`,
  name,
  description: '',
  side: 'both',
  choices: choices.map((choice, i) => ({ id: `own-${name}-${i}`, name: choice, description: '', default: i === 0 })),
})

test('flavours leave with ids of their names, each its own', () => {
  const groups = [group('Rendering', ['Fast', '']), group('Rendering!', ['fast', 'Ä']), group('', ['', ''])]
  const assignments = { [lamps]: ['own-Rendering!-0', 'gone'], [maps]: ['own-Rendering-0'] }
  const { flavor_groups, flavor_assignments } = published(groups, assignments)
  expect(flavor_groups.map(({ id, choices }) => [id, ...choices.map(choice => choice.id)])).toEqual([
    ['rendering', 'fast', 'rendering_2'],
    ['rendering_2', 'fast_2', 'rendering_2_2'],
    ['group_3', 'group_3_1', 'group_3_2'],
  ])
  expect(flavor_assignments).toEqual({ [lamps]: ['fast_2'], [maps]: ['fast'] })
})

test('new groups and choices never share an id; what is removed leaves no assignment', () => {
  const one = addGroup([])
  const two = addGroup(one)
  const three = [addChoice(two[0]!, two), two[1]!]
  const ids = three.flatMap(({ choices }) => choices.map(choice => choice.id))
  expect(new Set(ids).size).toBe(5)
  expect(cleaned({ [lamps]: [ids[0]!, ids[4]!], [maps]: [ids[0]!] }, [two[1]!])).toEqual({ [lamps]: [ids[4]!] })
})

test('a mod is in each pack, optional, or in flavours; only packwiz packs know the last', () => {
  const start = { ...fresh(content(mod(lamps))), groups: [group('Light', ['Soft', 'Hard'])], sign: true }
  const optional = withMode(start, lamps, 'optional')
  expect(chosen(optional, content(mod(lamps)), 'packwiz').ticks.selection.optional).toEqual({ [lamps]: { default: true, description: '' } })
  const flavored = withChoice(optional, lamps, 'own-Light-1', true)
  expect(chosen(flavored, content(mod(lamps)), 'packwiz')).toMatchObject({ setup: { sign: true }, ticks: { selection: { optional: {}, flavor_assignments: { [lamps]: ['hard'] } } } })
  expect(chosen(flavored, content(mod(lamps)), 'modrinth')).toMatchObject({ setup: { unsup: false, sign: false }, ticks: { selection: { flavor_groups: [], flavor_assignments: {} } } })
  expect(withChoice(flavored, lamps, 'own-Light-1', false).assignments).toEqual({})
})
