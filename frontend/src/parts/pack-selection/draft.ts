import type { ExportConfig, ExportTree, FlavorGroupSpec, OptionalSpec, PackPart, SetupChanges } from '../../native/records'
import { countOf, flatten, type FileRow } from './fileTree'
import { published, type Assignments } from './flavors'

/** What there is to choose from, and what the core takes of it by the choice so far. */
export interface Content {
  mods: ExportTree['mods']
  files: readonly FileRow[]
  setup: ExportConfig
}

/** A pack cannot have mods that are switched off. */
export const contentOf = ({ mods, files, setup }: ExportTree): Content => ({ mods: mods.filter(mod => mod.enabled), files: flatten(files), setup })

/** What a pack says about its files. A mod goes by the path of its file. */
export interface Details {
  optional: Readonly<Record<string, OptionalSpec>>
  flavors: { groups: readonly FlavorGroupSpec[]; assignments: Assignments }
  /** Whether the pack has flavours, and the data for them. */
  unsup: boolean
  sign: boolean
  signFormat: string
}

/** What a pack is to hold, as it shows. */
export interface Draft extends Details {
  mods: ReadonlySet<string>
  files: ReadonlySet<string>
}

/** What the player did that the core has not confirmed yet: files and folders that they ticked or unticked, and the rest. */
export interface Edits {
  ticks: ReadonlyMap<string, boolean>
  details: Partial<Details>
}

export const noEdits: Edits = { ticks: new Map(), details: {} }
export const isEdited = ({ ticks, details }: Edits) => ticks.size > 0 || Object.keys(details).length > 0
export const together = (first: Edits, then: Edits): Edits => ({
  ticks: new Map([...first.ticks, ...then.ticks]),
  details: { ...first.details, ...then.details },
})

/** `asks`: whether the player is asked about what may be private before anybody gets it. Until then it only seems chosen. */
export function draftOf({ mods, files, setup }: Content, { ticks, details }: Edits, asks: boolean): Draft {
  const { selection, unsup, sign, sign_format } = setup
  const isTaken = ({ path, part }: { path: string; part: PackPart }) => ticks.get(path) ?? (part === 'included' || (asks && part === 'in_doubt'))
  return {
    mods: new Set(mods.filter(isTaken).map(mod => mod.path)),
    files: new Set(files.filter(row => !row.isFolder && isTaken(row)).map(row => row.path)),
    optional: selection.optional,
    flavors: { groups: selection.flavor_groups, assignments: selection.flavor_assignments },
    unsup,
    sign,
    signFormat: sign_format || 'signify',
    ...details,
  }
}

/** Ticks or unticks files. A folder of which nothing is left is unticked as well: nothing new follows into it. */
export function withTicks({ files: rows }: Content, { mods, files }: Draft, before: Edits['ticks'], paths: Iterable<string>, on: boolean) {
  const ticks = new Map(before)
  const changed = new Set([...paths].filter(path => (mods.has(path) || files.has(path)) !== on))
  for (const path of changed) ticks.set(path, on)
  const countChanged = countOf(rows, row => changed.has(row.path))
  const countLeft = countOf(rows, row => (changed.has(row.path) ? on : files.has(row.path)))
  rows.forEach(({ path, isFolder, end }, index) => {
    if (!isFolder || countChanged(index, end) === 0) return
    if (countLeft(index, end) === 0) ticks.set(path, false)
    else ticks.delete(path)
  })
  return ticks
}

/** Chooses none of the mods or files, also of those that are not here. */
export function withNone({ mods, files, setup }: Content, draft: Draft, before: Edits['ticks'], kind: 'mods' | 'files') {
  const ticks = new Map(before)
  const [rows, others] = kind === 'mods' ? [mods, files] : [files, mods]
  const elsewhere = new Set(others.map(({ path }) => path.replace(/\.disabled$/, ''))) // which setups do not say
  for (const row of rows) if (('isFolder' in row && row.isFolder) || row.part !== 'left_out' || draft[kind].has(row.path)) ticks.set(row.path, false)
  for (const path of setup.selection[kind]) if (!elsewhere.has(path)) ticks.set(path, false)
  return ticks
}

/** As the core gets it. */
export function changesOf({ ticks, details }: Edits): SetupChanges {
  const { optional, flavors, unsup, sign, signFormat } = details
  const named = (on: boolean) => [...ticks].filter(([, ticked]) => ticked === on).map(([path]) => path)
  return {
    ticked: named(true),
    unticked: named(false),
    ...(optional && { optional }),
    ...(flavors && published(flavors.groups, flavors.assignments)),
    ...(unsup !== undefined && { unsup }),
    ...(sign !== undefined && { sign }),
    ...(signFormat !== undefined && { sign_format: signFormat }),
  }
}

export type ModMode = 'always' | 'optional' | 'flavor'

export function modeOf({ unsup, flavors, optional }: Details, path: string): ModMode {
  if (unsup && flavors.assignments[path]?.length) return 'flavor'
  return optional[path] ? 'optional' : 'always'
}

const without = <T>(all: Readonly<Record<string, T>>, path: string) =>
  Object.fromEntries(Object.entries(all).filter(([key]) => key !== path)) as Record<string, T>

/** A mod is in each pack, optional, or part of flavours: one of these. */
export function withMode(details: Details, path: string, mode: ModMode): Partial<Details> {
  const optional = without(details.optional, path)
  if (mode === 'flavor') return { optional }
  if (mode === 'optional') optional[path] = details.optional[path] ?? { default: true, description: '' }
  return { optional, flavors: { ...details.flavors, assignments: without(details.flavors.assignments, path) } }
}

export function withChoice({ optional, flavors }: Details, path: string, choice: string, on: boolean): Partial<Details> {
  const others = (flavors.assignments[path] ?? []).filter(id => id !== choice)
  const assignments = without(flavors.assignments, path)
  if (on || others.length > 0) assignments[path] = on ? [...others, choice] : others
  return { optional: without(optional, path), flavors: { ...flavors, assignments } }
}
