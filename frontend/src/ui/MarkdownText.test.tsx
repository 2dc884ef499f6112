import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { showPage } from '../../dev/testPage'
import { MarkdownText } from './MarkdownText'

test.each([
  ['nested tags', '<b>'.repeat(12_500) + 'x'],
  ['nested quotes', '> '.repeat(50_000) + 'x'],
  ['a wide and long table', `${'|a'.repeat(4_000)}|\n${'|-'.repeat(4_000)}|\n${'|b|\n'.repeat(4_000)}`],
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
