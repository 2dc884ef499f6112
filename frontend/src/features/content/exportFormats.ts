import { columnTitles, type Column, type ContentList, type ExportRow } from './exportColumns'
import { exportHtml } from './exportHtml'

export const formats = [
  { id: 'html', label: 'HTML', extension: 'html', canEmbed: true, write: exportHtml },
  { id: 'markdown', label: 'Markdown', extension: 'md', canEmbed: true, write: exportMarkdown },
  { id: 'text', label: 'Plain text', extension: 'txt', canEmbed: false, write: exportText },
  { id: 'csv', label: 'CSV', extension: 'csv', canEmbed: false, write: exportCsv },
  { id: 'json', label: 'JSON', extension: 'json', canEmbed: false, write: exportJson },
] as const

export type FormatId = (typeof formats)[number]['id']

/** Names may hold anything, but these formats give each a line. */
const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim()

function exportJson({ title, rows, shown }: ContentList) {
  const content = rows.map(row => {
    const chosen = shown.map(column => [column, row[column]])
    return { name: row.name, ...Object.fromEntries(chosen), source: row.source, category: row.category }
  })
  return JSON.stringify({ pack: title, content }, null, 2)
}

function exportCsv({ rows, shown }: ContentList) {
  const quote = (text: string) => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
  const lines = rows.map(row => [row.name, ...shown.map(column => row[column])])
  return [['Name', ...shown.map(column => columnTitles[column])], ...lines].map(line => line.map(quote).join(',')).join('\n')
}

function exportText({ title, rows, shown }: ContentList) {
  const value = (row: ExportRow, column: Column) => (shown.includes(column) ? oneLine(row[column]) : '')
  const line = (row: ExportRow) => {
    const version = value(row, 'version')
    const author = value(row, 'author')
    const facts = [author && `by ${author}`, value(row, 'filename'), value(row, 'url')].filter(Boolean).join('  ·  ')
    return `- ${oneLine(row.name)}${version && ` (${version})`}${facts && `  —  ${facts}`}`
  }
  return [`${oneLine(title)} — ${rows.length} item(s)`, '', ...rows.map(line)].join('\n')
}

/** Text that shows as it is, also in the cell of a table. */
const plain = (text: string) => oneLine(text).replace(/[\\`*<|]/g, '\\$&')

/** A file's name between backticks; a table's cells end at "|" there, too. */
const code = (text: string) => {
  const line = oneLine(text)
  return line.includes('`') ? `\`\` ${line} \`\`` : `\`${line}\``
}

/** An address between round brackets. */
const address = (url: string) => url.replace(/[ ()|<>]/g, sign => `%${sign.charCodeAt(0).toString(16)}`)

function exportMarkdown(list: ContentList) {
  const { title, rows, embed } = list
  const heading = [`# ${plain(title)}`, '', `${rows.length} installed item(s).`, '']
  return [...heading, ...(embed ? markdownCards(list) : markdownTable(list)), ''].join('\n')
}

function markdownTable({ rows, shown }: ContentList) {
  const line = (cells: string[]) => `| ${cells.join(' | ')} |`
  const cell = (row: ExportRow, column: Column) => {
    const text = row[column]
    if (column === 'filename') return code(text).replaceAll('|', '\\|')
    if (column === 'url') return text && `[link](${address(text)})`
    return plain(text)
  }
  const titles = ['Name', ...shown.map(column => columnTitles[column])]
  return [line(titles), line(titles.map(() => '---')), ...rows.map(row => line([plain(row.name), ...shown.map(column => cell(row, column))]))]
}

function markdownCards({ rows, shown }: ContentList) {
  return rows.flatMap(row => {
    const has = (column: Column) => shown.includes(column) && row[column] !== ''
    const icon = row.icon && `<img src="${row.icon.replaceAll('"', '%22')}" width="20" height="20" align="absmiddle"> `
    const facts = [
      has('version') && `**Version:** ${plain(row.version)}`,
      has('author') && `**Author:** ${plain(row.author)}`,
      has('filename') && `**File:** ${code(row.filename)}`,
      has('url') && `[Project page](${address(row.url)})`,
    ].filter(Boolean)
    const body = row.body.trim()
    return [
      '---',
      '',
      `### ${icon ?? ''}${plain(row.name)}`,
      ...(facts.length > 0 ? ['', facts.join(' · ')] : []),
      ...(body ? ['', '<details><summary>About</summary>', '', body, '', '</details>'] : []),
      '',
    ]
  })
}
