import type { Element, Nodes, Root } from 'hast'
import { walk } from './markdownLimits'

/** Where a link leads that CurseForge sends through a page of its own: the address stands in it, escaped twice. */
function linkTarget(href: string) {
  const [, query] = href.match(/^(?:https:\/\/(?:www|legacy)\.curseforge\.com)?\/linkout\?(.*)/) ?? []
  const address = query && new URLSearchParams(query).get('remoteUrl')
  if (!address) return href
  try {
    return /^\w+:/.test(address) ? address : decodeURIComponent(address)
  } catch {
    return href
  }
}

/** Players that sites embed refuse to be opened by themselves: a link leads to the page of the video. */
const videoPage = (src: string) =>
  src
    .replace(/^\/\//, 'https://')
    .replace(/^https?:\/\/(?:www\.)?youtube(?:-nocookie)?\.com\/embed\/(?!videoseries)([\w-]+).*/, 'https://www.youtube.com/watch?v=$1')

const embedding = ['iframe', 'video', 'embed', 'object']

/** The address of what an element would load to play it. */
function embedded({ tagName, properties, children }: Element): string | undefined {
  if (!embedding.includes(tagName) && tagName !== 'source') return
  const own = properties.src ?? properties.data
  if (typeof own === 'string') return own
  return children.flatMap(child => (child.type === 'element' && embedded(child)) || [])[0]
}

function rewrite(element: Element) {
  const { properties, tagName } = element
  if (typeof properties.href === 'string') properties.href = linkTarget(properties.href)
  const [, align] = String(properties.style ?? '').match(/(?:^|[\s;])text-align:\s*(left|center|right|justify)/i) ?? []
  if (align) properties.align = align.toLowerCase()
  if (tagName === 'center') Object.assign(element, { tagName: 'div', properties: { align: 'center' } })
  if (!embedding.includes(tagName)) return
  const src = embedded(element)
  if (!src) return
  const href = videoPage(src)
  const value = String(properties.title || href)
  Object.assign(element, { tagName: 'a', properties: { href }, children: [{ type: 'text', value }] })
}

/** Says in plain HTML what projects' descriptions say in ways that are taken out of them afterwards. */
export const rehypeProviderHtml = () => (tree: Root) => walk<Nodes>(tree, node => node.type === 'element' && rewrite(node))
