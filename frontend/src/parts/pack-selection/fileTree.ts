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
  /** Whether the core takes it. */
  part: ExportNode['part']
}

export function flatten(nodes: readonly ExportNode[], depth = 0, rows: FileRow[] = []) {
  for (const { rel_path: path, name, size, is_dir: isFolder, part, children } of nodes) {
    const row: FileRow = { path, name, size, isFolder, depth, end: 0, part }
    rows.push(row)
    flatten(children, depth + 1, rows)
    row.end = rows.length
  }
  return rows
}

/** Answers how many of the files from one row to before another fulfil the condition. */
export function countOf(rows: readonly FileRow[], isCounted: (row: FileRow) => boolean) {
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
  const count = countOf(rows, counts)
  const countChosen = countOf(rows, row => counts(row) && files.has(row.path))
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
    const count = countOf(rows, row => row.path.toLowerCase().includes(wanted))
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
