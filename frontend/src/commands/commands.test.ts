import { readFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { instance } from '../../dev/fixtures'
import { stubNative } from '../../dev/stubNative'
import { lastError } from '../../dev/testPage'
import { useInstances } from '../state/instances'
import { clearError } from '../state/ui'
import { accept, completeCommandLine, fuzzyScore } from './completion'
import type { CommandContext } from './context'
import type { Command, CommandTable } from './grammar'
import { quoted, splitLines, splitWords, unquoted } from './grammar'
import { findByName, suggest, type Kind } from './lookups'
import { listRows, readPins, togglePin } from './palette'
import { runCommandLine } from './runner'
import { commandTable } from './table'

const ran: string[] = []
const command = (path: string, ...args: string[]): Command => ({
  path: path.split(' '),
  group: 'Test',
  summary: `What ${path} does`,
  args: args.map(arg => ({ name: arg.replace(/\W/g, ''), required: arg.startsWith('<'), flag: arg.startsWith('--') })),
  run(get) {
    const values = args.map(arg => get(arg.replace(/\W/g, '')))
    if (values.includes('fail')) throw 'it failed'
    ran.push([path, ...values].join('|'))
  },
})
const table: CommandTable = [
  command('instance list'),
  command('instance launch', '<instance>', '--world', '--server'),
  command('instance set', '<instance>', '<key>', '<value>'),
  command('theme', '<theme>'),
  command('theme dark'),
  command('help', '[area]'),
]
const run = (text: string, commands = table, context = {}) => runCommandLine(text, commands, context as CommandContext)

beforeEach(() => {
  ran.length = 0
  clearError()
  localStorage.clear()
})

test('lines are read as the user means them', async () => {
  const cases: [string, string[], string?][] = [
    ['  /INSTANCE List', ['instance list']],
    ['instance list;; \n/instance list', ['instance list', 'instance list']],
    ['/', []],
    ['//instance list', [], 'Unknown command: /instance list'],
    ['/instance', [], 'Unknown command: instance'],
    ['/instance launch', [], 'instance launch - Missing: <instance>'],
    ['/instance set a', [], 'instance set - Missing: <key> <value>'],
    ['/instance launch --world Base Survival', ['instance launch|Survival|Base|']],
    ['/instance launch Survival --server', [], 'instance launch - Missing: <server>'],
    ['/instance launch Survival --world=', [], 'instance launch - Missing: <world>'],
    ['/instance launch --world=Deep Survival', ['instance launch|Survival|Deep|']],
    ['/instance launch My Base --world="The Deep; below"', ['instance launch|My Base|The Deep; below|']],
    ['/instance launch --instance=x', ['instance launch|x||']],
    ['/instance set --key notes a --value="" ', ['instance set|a|notes|']],
    ['/instance launch "My Base" --world \'a "b" c\'', ['instance launch|My Base|a "b" c|']],
    ['/instance launch My Base', ['instance launch|My Base||']],
    ['/instance launch ""', ['instance launch|||']],
    ['/instance set a notes bring a  bed', ['instance set|a|notes|bring a bed']],
    ['/instance set a jvm --add-opens=java.base/x=ALL --y -Xss2M', ['instance set|a|jvm|--add-opens=java.base/x=ALL --y -Xss2M']],
    ['/theme dark', ['theme dark']],
    ['/theme light', ['theme|light']],
    ['instance list; theme fail; instance list', ['instance list'], 'it failed'],
    ['instance list; nothing; instance list', ['instance list'], 'Unknown command: nothing'],
  ]
  for (const [text, done, error] of cases) {
    ran.length = 0
    clearError()
    await run(text)
    expect([text, ran, lastError()]).toEqual([text, done, error])
  }
})

test('a name from outside stays one word, whatever it holds', async () => {
  for (const name of ['a; theme dark', 'a\ntheme dark', '"; theme dark; "', "it's; theme dark", '\'"; theme dark', '--world=x', '--instance', '']) {
    ran.length = 0
    await run(`/instance launch ${quoted(name)}`)
    expect(ran).toEqual([`instance launch|${name.replaceAll('"', "'")}||`])
  }
  expect(splitLines('a "b;c" d;e "f')).toEqual(['a "b;c" d', 'e "f'])
  expect(splitWords('ab"c d"')).toEqual(['ab"c', 'd"'])
})

test('a command acts on what was named, or on nothing', () => {
  interface Thing { name: string; id: string }
  const kind = { what: 'thing', name: ({ name }: Thing) => name, id: ({ id }: Thing) => id }
  const things = [
    ['Castle', 'harbour'], // each named like another's folder
    ['Harbour', 'castle'],
    ['Twin', 'twin'],
    ['Twin', 'twin-2'],
    ['mill', 'mill-2'],
    ['Mill', 'mill'],
    ['Old "Inn"', 'old-inn'],
  ].map(([name, id]) => ({ name: name!, id: id! }))
  const found = (text: string, of: Kind<Thing> = kind) => {
    try {
      return findByName(of, things, text).id
    } catch (error) {
      return (error as Error).message.replace(/ -.*/, '')
    }
  }
  const cases: [string, string][] = [
    ['castle', 'harbour'],
    ['Harbour', 'castle'],
    ['Twin', 'Ambiguous thing "Twin"'],
    ['twin', 'twin'],
    ['twin-2', 'twin-2'],
    ['mill', 'mill-2'],
    ['Mill', 'mill'],
    ['MILL', 'Ambiguous thing "MILL"'],
    ['har', 'castle'],
    ['bour', 'castle'],
    ['l', 'Ambiguous thing "l"'],
    ["old 'inn'", 'old-inn'],
    ['nowhere', 'No thing matching "nowhere".'],
    [' ', 'No thing matching " ".'],
  ]
  for (const [text, id] of cases) expect([text, found(text)]).toEqual([text, id])
  // What the palette offers leads where it says.
  expect(suggest(kind, things, ({ id }) => id).map(({ value }) => found(unquoted(value)))).toEqual(things.map(({ id }) => id))
  const hidden = [...things, { name: 'Twin-2', id: 'x' }] // "twin-2" is its name now, so that nothing leads to the second twin
  expect(suggest(kind, hidden, ({ id }) => id).map(({ hint }) => hint)).toEqual(['harbour', 'castle', 'twin', 'mill-2', 'mill', 'old-inn', 'x'])

  const byName = { what: 'world', name: kind.name }
  expect(found('mill-2', byName)).toBe('No world matching "mill-2".')
  expect(found('twin', byName)).toBe('Several worlds are called "Twin". Choose one in their list.')
})

const completed = async (input: string) => {
  const values = async () => [{ value: '"My Base"', label: 'My Base' }, { value: 'Other' }]
  const { suggestions, signature } = await completeCommandLine(input, table, values)
  return [suggestions.map(({ value }) => value).join(' '), signature?.active?.name]
}

test('the palette knows what can follow', async () => {
  const cases: [string, string, string?][] = [
    ['/', 'instance theme help'],
    ['/inst', 'instance'],
    ['/instance ', 'list launch set'],
    ['/instance l', 'list launch'],
    ['/instance launch ', '"My Base" Other', 'instance'],
    ['/instance launch "my b', '"My Base"', 'instance'],
    ['/instance launch base', '"My Base"', 'instance'],
    ['/instance launch a --', '--world --server'],
    ['/instance launch a --world x --', '--server'],
    ['/instance launch a ', ''],
    ['/instance launch a --world=', '--world="My Base" --world=Other', 'world'],
    ['/instance launch a --world="my b', '--world="My Base"', 'world'],
    ['/instance launch --world=x ', '"My Base" Other', 'instance'],
    ['/nothing ', ''],
  ]
  for (const [input, suggestions, active] of cases) expect([input, ...(await completed(input))]).toEqual([input, suggestions, active])
  expect(accept('/instance launch "my b', { value: '"My Base"' })).toBe('/instance launch "My Base" ')
  expect(accept('  /inst', { value: 'instance' })).toBe('/instance ')
  expect(accept('/instance ', { value: 'list' })).toBe('/instance list ')
})

test('an empty name names no instance', async () => {
  useInstances.setState({ instances: [instance({ id: 'a', name: 'A' })], selectedId: 'a' })
  for (const line of ['set "" name XX', 'delete ""', 'info --instance=']) {
    clearError()
    await run(`instance ${line}`, commandTable)
    expect([line, lastError()]).toEqual([line, 'No instance matching "".'])
  }
})

test('a search puts what begins so first, and pins stand above all', () => {
  expect(fuzzyScore('xyz', 'abc')).toBeUndefined()
  const found = listRows('open', [], commandTable).map(({ label }) => label)
  expect(found.slice(0, 9).map(label => label.slice(0, 5))).toEqual(Array(9).fill('Open '))
  expect(found[8]).toBe("Open an instance's game folder")
  const harbours = ['Harbour', 'Old Harbour'].map(label => ({ value: `"${label}"`, label }))
  expect(listRows('old harb', [], commandTable, harbours)[0]).toMatchObject({ label: 'Old Harbour', line: '/instance select "Old Harbour"' })

  const line = '/instance launch Survival --server hub'
  togglePin('/gone', togglePin(line, togglePin('/instance list', [])))
  const rows = listRows('', readPins(), table)
  expect(rows.slice(0, 4)).toMatchObject([
    { group: 'Pinned', label: 'What instance list does', needsArguments: false },
    { label: 'instance launch Survival --server hub', typed: true, needsArguments: false },
    { label: 'gone', kind: 'Help', needsArguments: true },
    { group: 'Test', line: '/instance launch', needsArguments: true },
  ])
  expect(togglePin('/gone', readPins())).toEqual(['/instance list', line])
  localStorage.setItem('xqv.cmd.pins', '{')
  expect(readPins()).toEqual([])
})

test('an update of all content tells what it did, and each reason once', async () => {
  stubNative({
    list_mods: () => [],
    update_all_content: () => ({ updated: ['Lamps'], failed: ['Doors', 'Tables'].map(name => ({ name, reason: 'no network', code: '' })), unavailable: ['Chairs'] }),
  })
  useInstances.setState({ instances: [instance({ id: 'a', name: 'A' })], selectedId: 'a' })
  await run('content update-all', commandTable)
  expect(lastError()).toBe('Updated Lamps.\nNo version for Fabric 1.21.1: Chairs.\n2 item(s) could not be updated.\nDoors, Tables: no network')
})

test("the state of a provider's pack has the names that players know", async () => {
  stubNative({
    modpack_status: () => ({ name: '', installed_version: 'f3a1', latest_version: 'f3a1', update_available: false }),
    minecraft_versions: () => [],
    modpack_versions: () => [['c9d2', '1.1'], ['f3a1', '1.0']].map(([version_id, version_number]) => ({ version_id, version_number, game_versions: ['1.21.1'] })),
  })
  const pack = { kind: 'modrinth', project_id: 'valley', version_id: 'f3a1' } as const
  useInstances.setState({ instances: [instance({ id: 'a', name: 'Valley', pack })], selectedId: 'a' })
  const toast = vi.fn()
  await run('modpack status', commandTable, { toast })
  expect(toast).toHaveBeenCalledWith('Valley: 1.0 → 1.1 (update available)')
})

test("a repair does what the instance's page does: it asks for the files that the player has to download", async () => {
  const native = stubNative({ repair_modpack: () => null })
  const updatePack = vi.fn()
  const packs = {
    ann: { kind: 'packwiz', url: 'https://packs.example/pack.toml', unsup: false },
    valley: { kind: 'curseforge', project_id: 'valley', file_id: '1' },
  } as const
  const instances = Object.entries(packs).map(([id, pack]) => instance({ id, name: id, pack }))
  for (const { id } of instances) {
    useInstances.setState({ instances, selectedId: id })
    await run('modpack repair', commandTable, { updatePack, toast() {} })
  }
  expect(native.calls('repair_modpack')).toEqual([{ instanceId: 'ann' }])
  expect(updatePack.mock.calls).toEqual([[instances[1], null]])
})

test('`Vornick help` lists exactly these commands', () => {
  const source = readFileSync('../desktop/help.cpp', 'utf8')
  const usages = source.slice(source.indexOf('COMMANDS:')).matchAll(/^ {4}([a-z][a-z -]*[a-z])(?: \| ([a-z]+))?(?= [<[]| {2})/gm)
  const listed = [...usages].flatMap(([, path, other]) => [path!, ...(other ? [path!.replace(/[a-z]+$/, other)] : [])])
  expect(listed).toEqual(commandTable.map(({ path }) => path.join(' ')).filter(path => !path.includes(':')))
})
