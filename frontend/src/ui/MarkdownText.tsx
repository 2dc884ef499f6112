import { useState, type ComponentProps, type MouseEvent } from 'react'
import Markdown from 'react-markdown'
import rehypeHighlight from 'rehype-highlight'
import rehypeRaw from 'rehype-raw'
import rehypeSanitize from 'rehype-sanitize'
import remarkGfm from 'remark-gfm'
import { useTranslate } from '../i18n/TranslationScope'
import { webSrc } from '../native/files'
import { openExternal } from '../state/openExternal'
import { ErrorBoundary } from './ErrorBoundary'
import { beginning, mostCharacters, rehypeLimits, remarkLimits, withoutNestedBlocks } from './markdownLimits'
import { rehypeProviderHtml } from './providerHtml'

const remarkPlugins = [remarkGfm, remarkLimits]
const rehypePlugins = [rehypeRaw, rehypeProviderHtml, rehypeSanitize, rehypeLimits, rehypeHighlight]

/** Pictures come through the launcher; one that does not arrive leaves its text. */
function Picture({ src = '', alt, title, width, height }: ComponentProps<'img'>) {
  const [broken, setBroken] = useState(!/^https?:/i.test(src))
  if (broken) return alt
  const style = width === undefined && height !== undefined ? { height } : undefined // else the width decides
  return <img src={webSrc(src)} {...{ alt, title, width, height, style }} onError={() => setBroken(true)} />
}
const components = { img: Picture, source: () => null } // of a <picture>, whose <img> stays

interface Props {
  children: string
  /** A web page that has the whole text, and to which its links may refer. */
  page?: string | undefined
  /** How many characters show, where there may be many such texts. */
  most?: number
  className?: string
}

/** Markdown from outside, HTML included. What could run, load or submit something is taken out. */
export function MarkdownText({ children, page, most = mostCharacters, className = '' }: Props) {
  const t = useTranslate()
  const shown = beginning(children, most)
  const follow = (event: MouseEvent) => {
    const link = event.target instanceof Element && event.target.closest('a')
    if (!link) return
    event.preventDefault()
    const address = link.getAttribute('href') ?? ''
    const whole = URL.canParse(address, page) ? new URL(address, page).href : ''
    if (/^https?:/.test(whole)) openExternal(whole)
  }
  return (
    <div className={`markdown selectable ${className}`} onClick={follow}>
      <ErrorBoundary key={children} fallback={() => t('ui.cannotShow')}>
        <Markdown {...{ remarkPlugins, rehypePlugins, components }}>{withoutNestedBlocks(shown)}</Markdown>
      </ErrorBoundary>
      {shown.length < children.length && (
        <p role="note">
          {t('ui.textGoesOn')} {page && <a href={page}>{t('ui.readOn')}</a>}
        </p>
      )}
    </div>
  )
}
