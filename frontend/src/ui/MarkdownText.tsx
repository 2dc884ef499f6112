import type { MouseEvent } from 'react'
import Markdown from 'react-markdown'
import rehypeHighlight from 'rehype-highlight'
import rehypeRaw from 'rehype-raw'
import rehypeSanitize from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import { openExternal } from '../native/links'

/** Markdown from outside, HTML included. What could run, load or submit something is taken out. */
export function MarkdownText({ children, className = '' }: { children: string; className?: string }) {
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest('a')
    if (!link) return
    event.preventDefault()
    if (/^https?:/.test(link.href)) openExternal(link.href).catch(() => {})
  }
  return (
    <div className={`markdown selectable ${className}`} onClick={follow}>
      <Markdown remarkPlugins={[remarkGfm]} rehypePlugins={[rehypeRaw, rehypeSanitize, rehypeHighlight]}>
        {children}
      </Markdown>
    </div>
  )
}
