import { columnTitles, type Column, type ContentList, type ExportRow } from './exportColumns'

const references: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escape = (text: string) => text.replace(/[&<>"]/g, sign => references[sign]!)

/** A page of its own, with nothing to load but the pictures. */
export function exportHtml(list: ContentList) {
  const title = escape(list.title)
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>${style}</style>
</head>
<body>
<h1>${title}</h1>
<p class="sub">${list.rows.length} installed item(s).</p>
${list.embed ? cards(list) : table(list)}
</body>
</html>
`
}

function table({ rows, shown }: ContentList) {
  const cell = (row: ExportRow, column: Column) => {
    const text = escape(row[column])
    if (column === 'url') return text && `<a href="${text}">link</a>`
    return column === 'filename' ? `<code>${text}</code>` : text
  }
  const titles = ['Name', ...shown.map(column => columnTitles[column])].map(title => `<th>${title}</th>`)
  const lines = rows.map(row => {
    const cells = shown.map(column => `<td>${cell(row, column)}</td>`)
    return `<tr><td class="name">${escape(row.name)}</td>${cells.join('')}</tr>`
  })
  return `<table>
<thead><tr>${titles.join('')}</tr></thead>
<tbody>
${lines.join('\n')}
</tbody>
</table>`
}

const cards = ({ rows, shown }: ContentList) => `<div class="cards">\n${rows.map(row => card(row, shown)).join('\n')}\n</div>`

function card(row: ExportRow, shown: readonly Column[]) {
  const text = (column: Column) => (shown.includes(column) ? escape(row[column]) : '')
  const [version, author, filename, url] = [text('version'), text('author'), text('filename'), text('url')]
  const facts = [
    version && `<span class="tag">v${version}</span>`,
    author && `<span class="by">by ${author}</span>`,
    filename && `<code>${filename}</code>`,
  ]
  const icon = row.icon ? `<img class="icon" src="${escape(row.icon)}" alt="">` : '<div class="icon placeholder"></div>'
  const body = escape(row.body.trim())
  return `<article class="card">
<div class="head">${icon}<div><h2>${escape(row.name)}</h2><div class="meta">${facts.join('')}</div>${url && `<a class="link" href="${url}">Project page →</a>`}</div></div>${body && `\n<div class="readme">${body}</div>`}
</article>`
}

const style = `
body { margin: 0; padding: 40px; background: #16130f; color: #e7e2d8; font-family: system-ui, sans-serif; }
h1 { font-size: 26px; }
.sub { color: #9a907f; }
a { color: #d9a441; text-decoration: none; }
a:hover { text-decoration: underline; }
code { padding: 1px 5px; border-radius: 4px; background: #23201a; font-family: ui-monospace, monospace; font-size: 12px; }
table { width: 100%; border-collapse: collapse; font-size: 14px; }
th, td { padding: 9px 12px; border-bottom: 1px solid #2c2820; text-align: left; }
th { color: #bcae93; font-weight: 600; }
td.name { color: white; font-weight: 600; }
.cards { display: grid; gap: 14px; }
.card { padding: 16px; border: 1px solid #2c2820; border-radius: 12px; background: #1d1a14; }
.head { display: flex; gap: 14px; }
.icon { flex: none; width: 54px; height: 54px; border-radius: 10px; background: #23201a; object-fit: cover; }
h2 { margin: 0 0 6px; color: white; font-size: 17px; }
.meta { display: flex; flex-wrap: wrap; gap: 8px; color: #9a907f; font-size: 12px; }
.tag { padding: 1px 8px; border-radius: 99px; background: #3a2f16; color: #e7c069; }
.link { display: inline-block; margin-top: 8px; font-size: 13px; }
.readme { margin-top: 12px; padding-top: 12px; border-top: 1px solid #2c2820; color: #c7bfb0; font-size: 13px; line-height: 1.5; white-space: pre-wrap; overflow-wrap: anywhere; }
`
