import type { Nodes as Html, Root as HtmlRoot } from 'hast'
import type { Nodes as Markdown, Root as MarkdownRoot } from 'mdast'

// A short text from outside can ask for more than a window can show: that much is left out of it. What people write
// stays far below.
const mostCharacters = 130_000
const mostCells = 5_000
const deepest = 60
const widestCell = 50

/** Quotes and lists within each other, all begun on one line: reading them takes the square of their number. */
const nestedBlocks = /^(?:[ \t]*(?:>|(?:[-+*]|\d+[.)])(?=[ \t]))){30,}/gm

export const limited = (text: string) => text.slice(0, mostCharacters).replace(nestedBlocks, '')

/** Every node, parents first. What lies too deep goes: the page would draw it by a recursion. */
function walk<Node extends { type: string }>(root: Node, look: (node: Node) => void) {
  const open: [Node, number][] = [[root, 0]]
  for (let next; (next = open.pop()); ) {
    const [node, depth] = next
    look(node)
    if (!('children' in node)) continue
    if (depth >= deepest) node.children = []
    for (const child of node.children as Node[]) open.push([child, depth + 1])
  }
}

/** Each row of a Markdown table gets as many cells as the first, also where the text has none. */
export const remarkLimits = () => (tree: MarkdownRoot) => {
  let left = mostCells
  walk<Markdown>(tree, node => {
    if (node.type !== 'table') return
    const columns = Math.max(node.align?.length ?? 0, 1)
    node.children = node.children.slice(0, Math.floor(left / columns))
    left -= columns * node.children.length
  })
}

export const rehypeLimits = () => (tree: HtmlRoot) =>
  walk<Html>(tree, node => {
    if (node.type !== 'element') return
    for (const span of ['colSpan', 'rowSpan']) if (Number(node.properties[span]) > widestCell) delete node.properties[span]
  })
