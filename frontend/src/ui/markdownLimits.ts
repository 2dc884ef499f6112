import type { Nodes as Html, Root as HtmlRoot } from 'hast'
import type { Nodes as Markdown, Root as MarkdownRoot } from 'mdast'

// A short text from outside can ask for more than a window can show: that much is left out of it. What people write
// stays far below.
export const mostCharacters = 130_000
const mostLines = 3_000
const mostCells = 5_000
const deepest = 60
const widestCell = 50
const mostMarkers = 2_000
const mostComments = 20

/** Quotes and lists within each other, all begun on one line: reading them takes the square of their number. */
const nestedBlocks = /^(?:[ \t]*(?:>|(?:[-+*]|\d+[.)])(?=[ \t]))){30,}/gm

/** The part of a text that is drawn. */
export const beginning = (text: string, most: number) =>
  (text.slice(0, most).match(/[^\r\n]*(?:\r\n?|\n|$)/g) ?? []).slice(0, mostLines).join('')

export const withoutNestedBlocks = (text: string) => text.replace(nestedBlocks, '')

interface Tokens {
  enter: (type: 'data') => void
  consume: (code: number) => void
  exit: (type: 'data') => void
}

/** Counts in each paragraph on its own. */
function counter() {
  const counts = new WeakMap<object, number>()
  return (paragraph: object) => {
    const count = (counts.get(paragraph) ?? 0) + 1
    counts.set(paragraph, count)
    return count
  }
}

/** What ends emphasis or a link is compared with all before it in its paragraph: after so many marks they are plain letters. */
function limitMarkers() {
  const count = counter()
  const marker = {
    name: 'limitMarkers',
    tokenize(this: object, effects: Tokens, ok: unknown, enough: (code: number) => unknown) {
      return (code: number) => {
        if (count(this) <= mostMarkers) return enough(code)
        effects.enter('data')
        effects.consume(code)
        effects.exit('data')
        return ok
      }
    },
  }
  return Object.fromEntries([...'*_~![]'].map(letter => [letter.charCodeAt(0), marker]))
}

/** So are "<!" and "<?", whose ends are looked for in all that follows. */
function limitComments() {
  const count = counter()
  const marker = {
    name: 'limitComments',
    tokenize(this: object, effects: Tokens, ok: (code: number) => unknown, enough: (code: number) => unknown) {
      const second = (code: number) => {
        effects.exit('data')
        const begins = code === '!'.charCodeAt(0) || code === '?'.charCodeAt(0)
        return begins && count(this) > mostComments ? ok(code) : enough(code)
      }
      return (code: number) => {
        effects.enter('data')
        effects.consume(code)
        return second
      }
    },
  }
  return { ['<'.charCodeAt(0)]: marker }
}

/** Every node, parents first. What lies too deep goes: the page would draw it by a recursion. */
export function walk<Node extends { type: string }>(root: Node, look: (node: Node) => unknown) {
  const open: [Node, number][] = [[root, 0]]
  for (let next; (next = open.pop()); ) {
    const [node, depth] = next
    look(node)
    if (!('children' in node)) continue
    if (depth >= deepest) node.children = []
    for (const child of node.children as Node[]) open.push([child, depth + 1])
  }
}

interface Processor {
  data: () => { settings?: object; micromarkExtensions?: object[] }
}

/** Each row of a Markdown table gets as many cells as the first, also where the text has none. */
export function remarkLimits(this: Processor) {
  ;(this.data().micromarkExtensions ??= []).push({ text: { ...limitMarkers(), ...limitComments() } })
  return (tree: MarkdownRoot) => {
    let left = mostCells
    walk<Markdown>(tree, node => {
      if (node.type !== 'table') return
      const columns = Math.max(node.align?.length ?? 0, 1)
      node.children = node.children.slice(0, Math.floor(left / columns))
      left -= columns * node.children.length
    })
  }
}

export const rehypeLimits = () => (tree: HtmlRoot) =>
  walk<Html>(tree, node => {
    if (node.type !== 'element') return
    for (const span of ['colSpan', 'rowSpan']) if (Number(node.properties[span]) > widestCell) delete node.properties[span]
  })
