import type { ExportNode } from '../../native/records'

/** A file or folder of an instance. All of them lie in one list, each folder before what is in it. */
export interface FileRow {
  path: string
  name: string
  size: number
  isFolder: boolean
  depth: number
  /** Where the list goes on after this row and what is in it. */
  end: number
  usual: boolean
}

export function flatten(nodes: readonly ExportNode[], depth = 0, rows: FileRow[] = []) {
  for (const { rel_path: path, name, size, is_dir: isFolder, default_selected: usual, children } of nodes) {
    const row: FileRow = { path, name, size, isFolder, depth, end: 0, usual }
    rows.push(row)
    flatten(children, depth + 1, rows)
    row.end = rows.length
  }
  return rows
}

/** Answers how many of the files from one row to before another fulfil the condition. */
function counter(rows: readonly FileRow[], isCounted: (row: FileRow) => boolean) {
  const before = new Uint32Array(rows.length + 1)
  rows.forEach((row, index) => (before[index + 1] = before[index]! + (isCounted(row) ? 1 : 0)))
  return (from: number, to: number) => before[to]! - before[from]!
}

/**
 * Which rows are chosen, and of which folders only a part is; after a search, of what it found. A folder without files
 * is neither.
 */
export function chosenRows(rows: readonly FileRow[], files: ReadonlySet<string>, found: ReadonlySet<string> | null = null) {
  const counts = (row: FileRow) => !row.isFolder && (!found || found.has(row.path))
  const count = counter(rows, counts)
  const countChosen = counter(rows, row => counts(row) && files.has(row.path))
  const chosen = new Set<string>()
  const partly = new Set<string>()
  const empty = new Set<string>()
  rows.forEach(({ path, end }, index) => {
    const all = count(index, end)
    const some = countChosen(index, end)
    if (all === 0) empty.add(path)
    else if (some > 0) (some === all ? chosen : partly).add(path)
  })
  return { chosen, partly, empty }
}

/** The rows that show: what is in open folders, or all that a search finds, with the folders that it lies in. */
export function shownRows(rows: readonly FileRow[], open: ReadonlySet<string>, search: string) {
  const wanted = search.trim().toLowerCase()
  if (wanted !== '') {
    const count = counter(rows, row => row.path.toLowerCase().includes(wanted))
    return rows.filter(({ end }, index) => count(index, end) > 0)
  }
  const shown: FileRow[] = []
  for (let index = 0; index < rows.length; ) {
    const row = rows[index]!
    shown.push(row)
    index = row.isFolder && !open.has(row.path) ? row.end : index + 1
  }
  return shown
}

/** The files that some paths stand for: a folder's stands for all that is in it. */
export function filesAt(rows: readonly FileRow[], paths: Iterable<string>) {
  const wanted = new Set(paths)
  const files = new Set<string>()
  let until = 0
  rows.forEach((row, index) => {
    if (row.isFolder && wanted.has(row.path)) until = Math.max(until, row.end)
    if (!row.isFolder && (index < until || wanted.has(row.path))) files.add(row.path)
  })
  return files
}

const isIn = (path: string, folder: string) => path === folder || path.startsWith(`${folder}/`)

/**
 * What a record keeps once some paths more are ticked, or no longer. It changes only where they lie: what is chosen and
 * not on this computer stays. A folder that belongs to most packs stands for itself when it was ticked as a whole: the
 * pack then gets what comes into it later, such as the next version of a jar.
 */
export function withPaths(rows: readonly FileRow[], recorded: readonly string[], changed: readonly string[], on: boolean) {
  const moved = new Set(changed)
  const files = filesAt(rows, recorded)
  for (const file of filesAt(rows, moved))
    if (on) files.add(file)
    else files.delete(file)
  const present = new Set(rows.map(row => row.path))
  const countMoved = counter(rows, row => moved.has(row.path))
  const next = recorded.filter(path => !present.has(path) && (on || !changed.some(folder => isIn(path, folder))))
  for (let index = 0; index < rows.length; index = rows[index]!.end) {
    const { path, isFolder, usual, end } = rows[index]!
    if (countMoved(index, end) === 0) next.push(...recorded.filter(one => present.has(one) && isIn(one, path)))
    else if (on && isFolder && usual && moved.has(path)) next.push(path)
    else next.push(...rows.slice(index, end).flatMap(row => (files.has(row.path) ? row.path : [])))
  }
  return next
}
