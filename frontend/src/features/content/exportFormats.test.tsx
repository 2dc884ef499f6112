import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { showPage } from '../../../dev/testPage'
import { MarkdownText } from '../../ui/MarkdownText'
import { columns, type ContentList, type ExportRow } from './exportColumns'
import { formats, type FormatId } from './exportFormats'

// Each format is opened by a reader of its own, with names that would break it.
const names = ['Plain', 'Bridges | Piers', 'The "Old" <Mine>, again', 'Two\nlines', 'back\\slash *star* `tick`']
const rows = names.map(
  (name): ExportRow => ({
    name,
    version: '1|2',
    filename: 'a|b.jar',
    author: 'Someone, else',
    url: 'https://example.org/a_(b)?x="1"&y',
    icon: 'https://example.org/"icon".png',
    body: 'About <it>',
    source: 'modrinth',
    category: 'mods',
  }),
)
const write = (id: FormatId, wish: Partial<ContentList> = {}) =>
  formats.find(format => format.id === id)!.write({ title: 'Pack & co', rows, shown: columns, embed: false, ...wish })

const oneLine = (text: string) => text.replace(/\s+/g, ' ')
const texts = (root: ParentNode, selector: string) => [...root.querySelectorAll(selector)].map(one => one.textContent)

test('CSV', () => {
  const script = 'import csv, io, json, sys; print(json.dumps(list(csv.reader(io.StringIO(sys.stdin.buffer.read().decode(), newline="")))))'
  const { stdout } = spawnSync('python3', ['-c', script], { input: write('csv'), encoding: 'utf8' })
  const cells = rows.map(({ name, version, filename, author, url }) => [name, version, filename, author, url])
  expect(JSON.parse(stdout)).toEqual([['Name', 'Version', 'Filename', 'Author', 'URL'], ...cells])
})

test('JSON has the chosen columns alone', () => {
  const { pack, content } = JSON.parse(write('json', { shown: ['version'] }))
  expect(pack).toBe('Pack & co')
  expect(content[3]).toEqual({ name: 'Two\nlines', version: '1|2', source: 'modrinth', category: 'mods' })
})

test('HTML', () => {
  const read = (html: string) => new DOMParser().parseFromString(html, 'text/html')
  const page = read(write('html'))
  expect(page.title).toBe('Pack & co')
  expect(texts(page, 'td.name')).toEqual(names)
  expect(page.querySelector('td a')!.getAttribute('href')).toBe(rows[0]!.url)
  const cards = read(write('html', { embed: true }))
  expect(texts(cards, 'h2')).toEqual(names)
  expect(cards.querySelector('img')!.getAttribute('src')).toBe(rows[0]!.icon)
  expect(texts(cards, '.readme')[0]).toBe('About <it>')
})

test('Markdown', async () => {
  const show = await showPage(<MarkdownText>{write('markdown')}</MarkdownText>)
  expect(texts(document, 'td:first-child')).toEqual(names.map(oneLine))
  expect(texts(document, 'tr:nth-child(2) td')).toEqual(['Bridges | Piers', '1|2', 'a|b.jar', 'Someone, else', 'link'])
  await show(<MarkdownText>{write('markdown', { embed: true })}</MarkdownText>)
  expect(texts(document, 'h3').map(name => name!.trim())).toEqual(names.map(oneLine))
})

test('plain text has a line for each', () => {
  const lines = write('text', { shown: ['version', 'author'] }).split('\n')
  expect(lines.slice(0, 3)).toEqual(['Pack & co — 5 item(s)', '', '- Plain (1|2)  —  by Someone, else'])
  expect(lines).toHaveLength(7)
})
