import { expect, test } from 'vitest'
import { setupOf } from '../../../dev/packChoices'
import type { ExportNode, ExportTreeMod, FlavorGroupSpec, PackPart } from '../../native/records'
import { changesOf, contentOf, draftOf, noEdits, withChoice, withMode, withNone, withTicks, type Details, type Edits } from './draft'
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
const lamps = 'mods/lamps-1.0.jar'
const maps = 'mods/maps-2.3.jar'

test('what leaves the page is what was ticked and unticked', () => {
  const selection = { ...setupOf().selection, mods: ['mods/far.jar', 'mods/off.jar', lamps], files: ['scripts', 'kubejs', lamps] }
  const content = contentOf({
    mods: [mod(lamps), mod(maps, false), mod('mods/own.jar', true, 'left_out')],
    files: [
      folder('config', [file('config/a')]),
      folder('mods', [file('mods/off.jar.disabled', true)], true),
      folder('scripts', [file('scripts/a', true), file('scripts/maybe', true, 'in_doubt')], true),
    ],
    setup: setupOf({ selection }),
  })
  type Ticks = Edits['ticks']
  const draft = (ticks: Ticks, asks: boolean) => draftOf(content, { ...noEdits, ticks }, asks)
  const tick = (paths: string[], on: boolean, before: Ticks = new Map(), asks = true) => withTicks(content, draft(before, asks), before, paths, on)
  const sent = (ticks: Ticks) => {
    const { ticked, unticked } = changesOf({ ...noEdits, ticks })
    return [ticked, unticked]
  }
  const scripts = ['scripts/a', 'scripts/maybe']
  expect(sent(tick(['config/a', 'scripts/a'], true))).toEqual([['config/a'], []])
  expect(sent(tick(['scripts/a'], false))).toEqual([[], ['scripts/a']])
  const none = tick(scripts, false)
  expect(sent(none)).toEqual([[], [...scripts, 'scripts']])
  // What is ticked again is named, and the folder is in use.
  expect(sent(tick(['scripts/a'], true, none))).toEqual([['scripts/a'], ['scripts/maybe']])
  // Who is not asked about what may be private has to tick it.
  expect(sent(tick(scripts, true, new Map(), false))).toEqual([['scripts/maybe'], []])
  // "Select none". What the other list has stays.
  expect(sent(withNone(content, draft(new Map(), true), new Map(), 'mods'))).toEqual([[], [lamps, 'mods/far.jar']])
  expect(sent(withNone(content, draft(new Map(), true), new Map(), 'files'))[1]).toEqual(['config', 'mods', 'mods/off.jar.disabled', 'scripts', ...scripts, 'kubejs'])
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

test('a mod is in each pack, optional, or in flavours', () => {
  const groups = [group('Light', ['Soft', 'Hard'])]
  let details: Details = { optional: {}, flavors: { groups, assignments: {} }, unsup: true, sign: true, signFormat: 'signify' }
  const sent = (change: Partial<Details>) => {
    details = { ...details, ...change }
    return changesOf({ ...noEdits, details: change })
  }
  expect(sent(withMode(details, lamps, 'optional')).optional).toEqual({ [lamps]: { default: true, description: '' } })
  expect(sent(withChoice(details, lamps, 'own-Light-1', true))).toMatchObject({ optional: {}, flavor_assignments: { [lamps]: ['hard'] } })
  expect(sent(withChoice(details, lamps, 'own-Light-1', false)).flavor_assignments).toEqual({})
})
