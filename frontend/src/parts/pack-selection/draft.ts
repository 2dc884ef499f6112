import type { ExportConfig, ExportSelection, ExportTree, FlavorGroupSpec, OptionalSpec } from '../../native/records'
import { filesAt, flatten, withPaths, type FileRow } from './fileTree'
import { published, type Assignments } from './flavors'

/** What a pack is to hold, while somebody chooses. A mod goes by the path of its file. */
export interface Draft {
  mods: ReadonlySet<string>
  /** As a record names them, whether they are on this computer or not. A folder stands for all that is in it. */
  files: readonly string[]
  /** The mods that there were to choose from. The pack gets each one that comes later. */
  known: readonly string[]
  optional: Readonly<Record<string, OptionalSpec>>
  groups: readonly FlavorGroupSpec[]
  assignments: Assignments
  /** Whether the pack has flavours, and the data for them. */
  unsup: boolean
  sign: boolean
  signFormat: string
}

/** What of a saved setup belongs to the choice. */
export type StoredChoice = Pick<ExportConfig, 'selection' | 'unsup' | 'sign' | 'sign_format'>

export interface Content {
  mods: ExportTree['mods']
  files: readonly FileRow[]
}

/** A pack cannot have mods that are switched off. */
export const contentOf = ({ mods, files }: ExportTree): Content => ({ mods: mods.filter(mod => mod.enabled), files: flatten(files) })

/** What somebody gets who changes nothing: all mods, and the usual folders. */
export const usualDraft = ({ mods, files }: Content, unsup: boolean): Draft => ({
  mods: new Set(mods.map(mod => mod.path)),
  files: files.filter(file => file.usual && file.depth === 0).map(file => file.path),
  known: mods.map(mod => mod.path),
  optional: {},
  groups: [],
  assignments: {},
  unsup,
  sign: false,
  signFormat: 'signify',
})

/**
 * Where a pack carried a mod itself, its next computer has no provider for it: there it is one of the files, and chosen
 * or left out as before.
 */
export function storedDraft({ selection, unsup, sign, sign_format }: StoredChoice, { mods, files }: Content): Draft {
  const { known_mods } = selection
  const carried = filesAt(files, selection.mods)
  const declined = [...filesAt(files, known_mods)].filter(path => !carried.has(path))
  return {
    mods: new Set(selection.mods.filter(path => !carried.has(path))),
    files: withPaths(files, [...selection.files, ...carried], declined, false),
    known: known_mods.length > 0 ? known_mods : [...mods.map(mod => mod.path), ...carried],
    optional: selection.optional,
    groups: selection.flavor_groups,
    assignments: selection.flavor_assignments,
    unsup,
    sign,
    signFormat: sign_format || 'signify',
  }
}

/**
 * "mods/fabric-api" of "mods/fabric-api-0.92.2+1.20.1.jar" and of "mods/fabric-api.jar". The core has the same rule,
 * name_without_version().
 */
const nameOf = (path: string) => path.toLowerCase().replace(/([ +_-](v|mc)?\d[^/]*|\.(jar|zip))$/, '')

/** Finds the mods again whose files have another name since their update. */
export function withUpdatedMods(draft: Draft, { mods, files }: Content): Draft {
  const present = new Set(mods.map(mod => mod.path))
  const known = new Set([...draft.mods, ...draft.known, ...Object.keys(draft.optional), ...Object.keys(draft.assignments)])
  const missing = [...known].filter(path => !present.has(path))
  if (missing.length === 0) return draft
  const carried = filesAt(files, missing)
  const gone = missing.filter(path => !carried.has(path))
  const fresh = new Map([...present].filter(path => !known.has(path)).map(path => [nameOf(path), path]))
  const now = new Map(gone.map(path => [path, fresh.get(nameOf(path)) ?? path]))
  const renamed = (path: string) => now.get(path) ?? path
  const moved = <T>(all: Readonly<Record<string, T>>) => Object.fromEntries(Object.entries(all).map(([path, value]) => [renamed(path), value]))
  return {
    ...draft,
    mods: new Set([...draft.mods].map(renamed)),
    known: draft.known.map(renamed),
    optional: moved(draft.optional),
    assignments: moved(draft.assignments),
  }
}

/** Adds the mods that came since the player last looked. */
export function withNewMods(draft: Draft, { mods }: Content): Draft {
  const known = new Set(draft.known)
  const fresh = mods.map(mod => mod.path).filter(path => !known.has(path))
  return fresh.length === 0 ? draft : { ...draft, mods: new Set([...draft.mods, ...fresh]), known: [...draft.known, ...fresh] }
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

/** What leaves the page. Only packwiz packs know flavours and signatures. */
export function chosen(draft: Draft, content: Content, format: string) {
  const { known, groups, assignments } = draft
  const files = filesAt(content.files, draft.files)
  const isKnown = new Set(known)
  const mods = new Set([...draft.mods, ...known.filter(path => files.has(path))])
  const unsup = draft.unsup && format === 'packwiz'
  const optional = Object.entries(draft.optional).filter(([path]) => mods.has(path) && modeOf({ ...draft, unsup }, path) === 'optional')
  const selection: ExportSelection = {
    mods: [...mods],
    files: draft.files.filter(path => !isKnown.has(path)),
    known_mods: [...known],
    optional: Object.fromEntries(optional),
    ...(unsup ? published(groups, assignments, mods) : { flavor_groups: [], flavor_assignments: {} }),
  }
  return { selection, unsup, sign: unsup && draft.sign, sign_format: draft.signFormat }
}
