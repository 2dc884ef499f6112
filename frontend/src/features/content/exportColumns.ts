/** One line of an exported content list. What is not known is empty. */
export interface ExportRow {
  name: string
  version: string
  filename: string
  author: string
  url: string
  icon: string | null
  /** The project's description, as Markdown. */
  body: string
  source: string
  category: string
}

export const columns = ['version', 'filename', 'author', 'url'] as const
export type Column = (typeof columns)[number]
export const columnTitles: Record<Column, string> = { version: 'Version', filename: 'Filename', author: 'Author', url: 'URL' }

export interface ContentList {
  title: string
  rows: readonly ExportRow[]
  /** Those to show, in the order of `columns`. */
  shown: readonly Column[]
  /** Cards with pictures and descriptions in place of a table. */
  embed: boolean
}
