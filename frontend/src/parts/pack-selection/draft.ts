import type { ExportConfig, ExportSelection, ExportTree, FlavorGroupSpec, OptionalSpec, PackPart } from '../../native/records'
import { countOf, flatten, type FileRow } from './fileTree'
import { published, type Assignments } from './flavors'

/** What a pack is to hold, while somebody chooses. A mod goes by the path of its file. */
export interface Draft {
  mods: ReadonlySet<string>
  files: ReadonlySet<string>
  /** Whether the player is asked about what may be private before anybody gets it. Until then it only seems chosen. */
  asks: boolean
  /** What is chosen, and not on this computer or not yet. */
  far: readonly string[]
  optional: Readonly<Record<string, OptionalSpec>>
  groups: readonly FlavorGroupSpec[]
  assignments: Assignments
  /** Whether the pack has flavours, and the data for them. */
  unsup: boolean
  sign: boolean
  signFormat: string
}

/** What there is to choose from, and what the core takes of it by the choice so far. */
export interface Content {
  mods: ExportTree['mods']
  files: readonly FileRow[]
  selection: ExportSelection
}

/** A pack cannot have mods that are switched off. */
export const contentOf = ({ mods, files, selection }: ExportTree): Content => ({ mods: mods.filter(mod => mod.enabled), files: flatten(files), selection })

const nameOf = (path: string) => path.replace(/\.disabled$/, '')

/** What somebody gets who changes nothing. */
export function draftOf(content: Content, stored: Pick<ExportConfig, 'unsup' | 'sign' | 'sign_format'>, asks: boolean): Draft {
  const { selection, mods, files } = content
  const present = new Set([...mods, ...files].map(({ path }) => nameOf(path)))
  const isTaken = ({ part }: { part: PackPart }) => part === 'included' || (asks && part === 'in_doubt')
  return {
    asks,
    mods: new Set([...mods.filter(isTaken).map(mod => mod.path), ...selection.mods.filter(path => !present.has(path))]),
    files: new Set(files.filter(row => !row.isFolder && isTaken(row)).map(row => row.path)),
    far: selection.files.filter(path => !present.has(nameOf(path))),
    optional: selection.optional,
    groups: selection.flavor_groups,
    assignments: selection.flavor_assignments,
    unsup: stored.unsup,
    sign: stored.sign,
    signFormat: stored.sign_format || 'signify',
  }
}

/** What came while somebody was choosing starts as it would in a new draft. */
export function withArrivals(draft: Draft, before: Content, now: Content, fresh: Draft): Draft {
  const known = new Set([...before.mods, ...before.files].map(({ path }) => path))
  const add = (chosen: ReadonlySet<string>, all: readonly { path: string }[], usual: ReadonlySet<string>) =>
    new Set([...chosen, ...all.filter(({ path }) => !known.has(path) && usual.has(path)).map(({ path }) => path)])
  return { ...draft, mods: add(draft.mods, now.mods, fresh.mods), files: add(draft.files, now.files, fresh.files) }
}

export type ModMode = 'always' | 'optional' | 'flavor'

export function modeOf({ unsup, assignments, optional }: Draft, path: string): ModMode {
  if (unsup && assignments[path]?.length) return 'flavor'
  return optional[path] ? 'optional' : 'always'
}

const without = <T>(all: Readonly<Record<string, T>>, path: string) =>
  Object.fromEntries(Object.entries(all).filter(([key]) => key !== path)) as Record<string, T>

/** A mod is in each pack, optional, or part of flavours: one of these. */
export function withMode(draft: Draft, path: string, mode: ModMode): Draft {
  const optional = without(draft.optional, path)
  if (mode === 'flavor') return { ...draft, optional }
  if (mode === 'optional') optional[path] = draft.optional[path] ?? { default: true, description: '' }
  return { ...draft, optional, assignments: without(draft.assignments, path) }
}

export function withChoice(draft: Draft, path: string, choice: string, on: boolean): Draft {
  const others = (draft.assignments[path] ?? []).filter(id => id !== choice)
  const assignments = without(draft.assignments, path)
  if (on || others.length > 0) assignments[path] = on ? [...others, choice] : others
  return { ...draft, optional: without(draft.optional, path), assignments }
}

/**
 * What leaves the page: what was ticked, and what was not, but no word about what will be asked about. Only packwiz packs
 * know flavours and signatures.
 */
export function chosen(draft: Draft, { mods, files, selection: last }: Content, format: string) {
  const { groups, assignments } = draft
  const named = new Set([...last.mods, ...last.files])
  const isAsked = ({ part }: { part: PackPart }) => draft.asks && part === 'in_doubt'
  const openMods = new Set(mods.filter(mod => isAsked(mod) && draft.mods.has(mod.path)).map(mod => mod.path))
  const countTicked = countOf(files, row => draft.files.has(row.path))
  const folders = files.filter(
    (row, index) => row.isFolder && (named.has(row.path) || (row.usual && row.depth === 0)) && countTicked(index, row.end) > 0,
  )
  const ticked = files.filter(row => draft.files.has(row.path) && !isAsked(row) && (row.part !== 'included' || named.has(nameOf(row.path)) || named.has(row.path)))
  const declined = files.filter(row => !row.isFolder && !draft.files.has(row.path) && folders.some(folder => row.path.startsWith(`${folder.path}/`)))
  const inPack = new Set([...draft.mods, ...[...draft.files].map(nameOf)])
  const known = [...last.known_mods, ...mods.filter(mod => !openMods.has(mod.path)).map(mod => mod.path), ...declined.map(row => nameOf(row.path))]
  const unsup = draft.unsup && format === 'packwiz'
  const optional = Object.entries(draft.optional).filter(([path]) => inPack.has(path) && modeOf({ ...draft, unsup }, path) === 'optional')
  const selection: ExportSelection = {
    mods: [...draft.mods].filter(path => !openMods.has(path)),
    files: [...draft.far, ...[...folders, ...ticked].map(row => row.path)],
    known_mods: [...new Set(known)],
    optional: Object.fromEntries(optional),
    ...(unsup ? published(groups, assignments, inPack) : { flavor_groups: [], flavor_assignments: {} }),
  }
  return { selection, unsup, sign: unsup && draft.sign, sign_format: draft.signFormat }
}
