import { expect, test } from 'vitest'
import type { ExportNode, ExportTreeMod, FlavorGroupSpec } from '../../native/records'
import { chosen, contentOf, modeOf, storedDraft, usualDraft, withChoice, withMode, withNewMods, withUpdatedMods, type Content } from './draft'
import { chosenRows, filesAt, flatten, shownRows, withPaths } from './fileTree'
import { addChoice, addGroup, cleaned, published } from './flavors'

const file = (rel_path: string, usual = false): ExportNode => ({
  rel_path,
  name: rel_path.split('/').at(-1)!,
  is_dir: false,
  size: 1,
  default_selected: usual,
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

test('a record changes only where something was ticked, and keeps what is on another computer', () => {
  const tree = flatten([
    folder('config', [file('config/a'), file('config/b')]),
    folder('mods', [file('mods/a.jar', true), file('mods/b.jar', true)], true),
    folder('scripts', [file('scripts/a', true)], true),
  ])
  const far = ['config/far', 'kubejs', 'scripts/far']
  const cases: [string[], string[], boolean, string[]][] = [
    [['mods', ...far], ['config/a'], true, ['config/a', 'kubejs', 'mods', 'scripts/far', 'config/far']],
    [['mods', ...far], ['mods/a.jar'], false, ['mods/b.jar', ...far]],
    [['config', 'mods'], ['config/b'], false, ['config/a', 'mods']],
    [['scripts/a', ...far], ['scripts', 'config'], false, ['kubejs']],
    // All that is here may not be all that there is: only the folder itself stands for the rest.
    [['mods/a.jar'], ['mods/b.jar'], true, ['mods/a.jar', 'mods/b.jar']],
    [['mods/a.jar'], ['mods'], true, ['mods']],
  ]
  for (const [recorded, changed, on, expected] of cases) expect(withPaths(tree, recorded, changed, on).toSorted()).toEqual(expected.toSorted())
})

test('a search opens the folders of what it finds', () => {
  const shown = (open: string[], search = '') => shownRows(rows, new Set(open), search).map(row => row.path)
  expect(shown([])).toEqual(['config', 'empty', 'scripts', 'options.txt'])
  expect(shown(['config'])).toEqual(['config', 'config/lamps.toml', 'config/maps', 'empty', 'scripts', 'options.txt'])
  expect(shown([], ' B.JSON')).toEqual(['config', 'config/maps', 'config/maps/b.json'])
})

const mod = (path: string, enabled = true): ExportTreeMod => ({
  path,
  name: path,
  filename: path,
  category: 'mods',
  side: 'both',
  source: 'modrinth',
  project_id: 'p',
  version_id: 'v',
  enabled,
})
const content = (...paths: string[]): Content => ({ files: rows, mods: paths.map(path => mod(path)) })
const lamps = 'mods/lamps-1.0.jar'
const maps = 'mods/maps-2.3.jar'

test('without a choice, a pack has what is switched on and the usual files', () => {
  const content = contentOf({ mods: [mod(lamps), mod(maps, false)], files: [folder('scripts', [file('scripts/a.js', true)], true), file('options.txt')] })
  const { selection } = chosen(usualDraft(content, false), content, 'modrinth')
  expect(selection).toMatchObject({ mods: [lamps], known_mods: [lamps], files: ['scripts'] })
})

test('a saved pack gets new mods, but none that was left out', () => {
  const { selection } = chosen(usualDraft(content(lamps), true), content(lamps), 'packwiz')
  const stored = { selection: { ...selection, mods: [] }, unsup: true, sign: false, sign_format: '' }
  const now = content(lamps, maps)
  expect([...withNewMods(storedDraft(stored, now), now).mods]).toEqual([maps])
})

test('a mod that was left out stays so while it is switched off', () => {
  const start = { ...usualDraft(content(lamps), true), mods: new Set<string>() }
  const meanwhile = withNewMods(start, content(maps))
  expect([...withNewMods(meanwhile, content(lamps, maps)).mods]).toEqual([maps])
})

test('a mod that the pack carries itself is one of the files on the next computer, and can be left out there', () => {
  const here: Content = { files: flatten([folder('mods', [file(lamps, true)], true)]), mods: [] }
  const selection = { mods: [lamps, maps], files: ['kubejs'], known_mods: [lamps, maps], optional: { [lamps]: { default: true, description: '' } }, flavor_groups: [], flavor_assignments: {} }
  const draft = storedDraft({ selection, unsup: false, sign: false, sign_format: '' }, here)
  expect([...filesAt(here.files, draft.files)]).toEqual([lamps])
  const kept = chosen(draft, here, 'packwiz').selection
  expect({ ...kept, mods: kept.mods.toSorted() }).toEqual(selection)
  const without = { ...draft, files: withPaths(here.files, draft.files, [lamps], false) }
  const later = chosen(without, here, 'packwiz').selection
  expect(later).toMatchObject({ mods: [maps], files: ['kubejs'], known_mods: [lamps, maps] })
  const again = storedDraft({ selection: { ...later, files: ['mods'] }, unsup: false, sign: false, sign_format: '' }, here)
  expect([...filesAt(here.files, again.files)]).toEqual([])
})

test('an update of a mod changes nothing about it', () => {
  const cases = [
    ['mods/fabric-lamps-mc1.20.1-0.5.8+mc1.20.1.jar', 'mods/fabric-lamps-mc1.20.1-0.5.11+mc1.20.1.jar'],
    ['mods/lamps.jar', 'mods/lamps-2.0.jar'],
    ['mods/lamps-2.0.jar', 'mods/lamps.jar'],
  ] as const
  for (const [old, now] of cases) {
    const before = withMode(usualDraft(content(old, maps), true), old, 'optional')
    const after = content(now, maps)
    const draft = withNewMods(withUpdatedMods({ ...before, mods: new Set([maps]) }, after), after)
    expect([...draft.mods]).toEqual([maps])
    expect(modeOf(draft, now)).toBe('optional')
  }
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
  const { flavor_groups, flavor_assignments } = published(groups, assignments, new Set([lamps]))
  expect(flavor_groups.map(({ id, choices }) => [id, ...choices.map(choice => choice.id)])).toEqual([
    ['rendering', 'fast', 'rendering_2'],
    ['rendering_2', 'fast_2', 'rendering_2_2'],
    ['group_3', 'group_3_1', 'group_3_2'],
  ])
  expect(flavor_assignments).toEqual({ [lamps]: ['fast_2'] })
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
  const start = { ...usualDraft(content(lamps), true), groups: [group('Light', ['Soft', 'Hard'])], sign: true }
  const optional = withMode(start, lamps, 'optional')
  expect(chosen(optional, content(lamps), 'packwiz').selection.optional).toEqual({ [lamps]: { default: true, description: '' } })
  const flavored = withChoice(optional, lamps, 'own-Light-1', true)
  expect(chosen(flavored, content(lamps), 'packwiz')).toMatchObject({ sign: true, selection: { optional: {}, flavor_assignments: { [lamps]: ['hard'] } } })
  expect(chosen(flavored, content(lamps), 'modrinth')).toMatchObject({ unsup: false, sign: false, selection: { flavor_groups: [], flavor_assignments: {} } })
  expect(withChoice(flavored, lamps, 'own-Light-1', false).assignments).toEqual({})
})
