import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { MarkdownText } from './MarkdownText'

test('HTML in Markdown shows, but nothing that could run, load a page or submit', () => {
  const text = `**bold** <b>html</b>

<img src="https://example.org/a.png" onerror="alert(1)"><form action="https://example.org"><input name="password"></form>
<iframe src="https://example.org"></iframe><script>alert(1)</script><style>body { display: none }</style>
<a href="javascript:alert(1)" style="position: fixed">here</a>

[there](javascript:alert)`
  const html = renderToStaticMarkup(<MarkdownText>{text}</MarkdownText>)
  expect(html).toContain('<strong>bold</strong> <b>html</b>')
  expect(html).toContain('<img src="https://example.org/a.png"')
  expect(html).not.toMatch(/<(form|iframe|script|style)|onerror|javascript:|position/)
})
