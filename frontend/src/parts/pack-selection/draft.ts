import type { ExportConfig, ExportSelection, ExportTree, FlavorGroupSpec, OptionalSpec, PackPart } from '../../native/records'
import { countOf, flatten, type FileRow } from './fileTree'
import { published, type Assignments } from './flavors'

/** What a pack is to hold, while somebody chooses. A mod goes by the path of its file. */
export interface Draft {
  mods: ReadonlySet<string>
  files: ReadonlySet<string>
  /** Whether the player is asked about what may be private before anybody gets it. Until then it only seems chosen. */
  asks: boolean
  /** What had been chosen, here or not, when the player began anew with nothing. */
  dropped: readonly string[]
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

const isTaken = (part: PackPart, asks: boolean) => part === 'included' || (asks && part === 'in_doubt')

/** What somebody gets who changes nothing. */
export function draftOf({ selection, mods, files }: Content, stored: Pick<ExportConfig, 'unsup' | 'sign' | 'sign_format'>, asks: boolean): Draft {
  return {
    asks,
    mods: new Set(mods.filter(mod => isTaken(mod.part, asks)).map(mod => mod.path)),
    files: new Set(files.filter(row => !row.isFolder && isTaken(row.part, asks)).map(row => row.path)),
    dropped: [],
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
 * What leaves the page: what was ticked and unticked, folders among it. Who is not asked about what may be private left it
 * out by not ticking it. Only packwiz packs know flavours and signatures.
 */
export function chosen({ mods, files, asks, dropped, ...draft }: Draft, content: Content, format: string) {
  const countTicked = countOf(content.files, row => files.has(row.path))
  const used = content.files.filter(({ end }, index) => countTicked(index, end) > 0).map(row => row.path)
  const on = new Set([...mods, ...used, ...used.map(path => path.replace(/\.disabled$/, ''))])
  const shown = [...content.mods, ...content.files]
  const ticked = shown.filter(({ path, part }) => (mods.has(path) || files.has(path)) && !isTaken(part, asks)).map(({ path }) => path)
  const unticked = [...shown.filter(({ part }) => part !== 'left_out').map(({ path }) => path), ...dropped].filter(path => !on.has(path))
  const unsup = draft.unsup && format === 'packwiz'
  const flavors = unsup ? published(draft.groups, draft.assignments) : { flavor_groups: [], flavor_assignments: {} }
  const selection = { ...content.selection, optional: draft.optional, ...flavors }
  return { ticks: { selection, ticked, unticked }, setup: { unsup, sign: unsup && draft.sign, sign_format: draft.signFormat } }
}
