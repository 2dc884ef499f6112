import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { stubNative } from '../../dev/stubNative'
import { showPage } from '../../dev/testPage'
import { MarkdownText } from './MarkdownText'

test.each([
  ['nested tags', '<b>'.repeat(12_500) + 'x'],
  ['nested quotes', '> '.repeat(50_000) + 'x'],
  ['a wide and long table', `${'|a'.repeat(4_000)}|\n${'|-'.repeat(4_000)}|\n${'|b|\n'.repeat(4_000)}`],
  ['marks that end nothing', 'c* '.repeat(43_000)],
  ['brackets that end nothing', 'c](d '.repeat(25_000)],
  ['instructions that end nothing', 'a <?'.repeat(32_000)],
  ['a list without end', '- a\n'.repeat(32_000)],
  ['many wide tables', `${'|a'.repeat(100)}|\n${'|-'.repeat(100)}|\n${'|b|\n'.repeat(1000)}\n`.repeat(10)],
])('a text of %s costs no more than a page', async (_, hostile) => {
  const show = await showPage(<MarkdownText>{`# Sound\n\n${hostile}`}</MarkdownText>)
  expect(document.querySelectorAll('.markdown *').length).toBeLessThan(6_000)
  let depth = 0
  for (let node = document.querySelector('.markdown'); node; node = node.lastElementChild) ++depth
  expect(depth).toBeLessThan(70)
  await show(<MarkdownText>fine</MarkdownText>)
  expect(document.body.textContent).toContain('fine')
})

test('HTML in Markdown shows, but nothing that could run, load a page or submit', () => {
  const text = `**bold** <b>html</b>

<img src="https://example.org/a.png" onerror="alert(1)"><picture><source srcset="https://example.org/b.png"></picture><form action="https://example.org"><input name="password"></form>
<iframe src="https://example.org"></iframe><script>alert(1)</script><style>body { display: none }</style>
<a href="javascript:alert(1)" style="position: fixed">here</a>

[there](javascript:alert)`
  const html = renderToStaticMarkup(<MarkdownText>{text}</MarkdownText>)
  expect(html).toContain('<strong>bold</strong> <b>html</b>')
  expect(html).toContain('<img src="/web/https%3A%2F%2Fexample.org%2Fa.png"')
  expect(html).not.toMatch(/<(source|form|iframe|script|style)|onerror|javascript:|position/)
})

const address = 'https://example.org/a%20b?c=d&e'
const linkout = (to: string) => `/linkout?remoteUrl=${encodeURIComponent(encodeURIComponent(to))}`
test.each([
  ['a link through the provider', `<a href="${linkout(address)}">x</a>`, `<a href="${address.replace('&', '&amp;')}">x</a>`],
  ['such a link with its site', `[x](https://www.curseforge.com${linkout('http://a.b/')})`, '<a href="http://a.b/">x</a>'],
  ['such a link to a script', `<a href="${linkout('javascript:alert(1)')}">x</a>`, '<a>x</a>'],
  ['a video', '<iframe src="https://example.org/v/1" title="A tour"></iframe>', '<a href="https://example.org/v/1">A tour</a>'],
  ['a video in a player', '<iframe src="//www.youtube.com/embed/a-B_1?rel=0"></iframe>', '<a href="https://www.youtube.com/watch?v=a-B_1">https://www.youtube.com/watch?v=a-B_1</a>'],
  ['a video of several kinds', '<video controls><source src="https://a.b/v.mp4"><source src="https://a.b/v.webm"></video>', '<a href="https://a.b/v.mp4">https://a.b/v.mp4</a>'],
  ['a video that is a script', '<iframe src="javascript:alert(1)"></iframe>', '<a>javascript:alert(1)</a>'],
  ['a list of videos', '<iframe src="https://www.youtube.com/embed/videoseries?list=a"></iframe>', '<a href="https://www.youtube.com/embed/videoseries?list=a">https://www.youtube.com/embed/videoseries?list=a</a>'],
  ['what is centred', '<center>x</center>', '<div align="center">x</div>'],
  ['what is centred by its style', '<p style="color: red; text-align: center;">x</p>', '<p align="center">x</p>'],
  ['a picture that is so high', '<img src="https://a.b/c.png" height="40">', '<img src="/web/https%3A%2F%2Fa.b%2Fc.png" height="40" style="height:40px"/>'],
])('%s in HTML of a provider', (_, html, shown) => {
  expect(renderToStaticMarkup(<MarkdownText>{html}</MarkdownText>)).toContain(shown)
})

test('a text that is cut says so, and where to read on', () => {
  const shown = (text: string) => renderToStaticMarkup(<MarkdownText page="https://example.org/whole">{text}</MarkdownText>)
  expect(shown('word '.repeat(30_000))).toContain('<a href="https://example.org/whole">')
  expect(shown('- a\r\n'.repeat(10_000))).toContain('<a href="https://example.org/whole">')
  expect(shown('word\r\n\n\u2028')).not.toContain('example.org')
})

test('links within the site that a text comes from lead there', async () => {
  const native = stubNative({ open_url: () => null })
  const text = '[a](/mods/a) [b](https://example.org/b) [c](mailto:c@example.org) [d](#d)'
  await showPage(<MarkdownText page="https://example.org/mods/x">{text}</MarkdownText>)
  document.querySelectorAll('a').forEach(link => link.click())
  expect(native.calls('open_url').map(({ url }) => url)).toEqual(['https://example.org/mods/a', 'https://example.org/b', 'https://example.org/mods/x#d'])
})
