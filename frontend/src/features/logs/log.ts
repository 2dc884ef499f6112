import type { LogTail } from '../../native/records'

export type Level = 'error' | 'warn' | 'info' | 'debug' | 'default'

const tags: Record<string, Level> = {
  FATAL: 'error',
  ERROR: 'error',
  WARN: 'warn',
  WARNING: 'warn',
  INFO: 'info',
  DEBUG: 'debug',
  TRACE: 'debug',
}
const tag = new RegExp(`/(${Object.keys(tags).join('|')})\\]`, 'i')
const stackTrace = /^\s+at\s|^Caused by:|^\s*\.\.\.\s\d|Exception[:\s]/

export function levelOf(line: string): Level {
  const name = tag.exec(line)?.[1]
  if (name) return tags[name.toUpperCase()]!
  return stackTrace.test(line) ? 'error' : 'default'
}

/** A line in three parts: what stands before its level, the level, and the rest. */
export function partsOf(line: string): [string, string, string] {
  const found = tag.exec(line)
  if (!found) return ['', '', line]
  const from = found.index + 1
  return [line.slice(0, from), found[1]!, line.slice(from + found[1]!.length)]
}

/** A game that runs for days must not fill the memory: beyond this the older half of the log goes. */
const mostLines = 600_000

/** A line of millions of letters would hold up the page: what is longer goes on in the next one. */
const longestLine = 10_000

/** The lines of a log while it grows. Growing costs only what is new. */
export class LogText {
  lines: string[] = []
  /** What came after the last line break. */
  partial = ''

  append({ content, reset }: LogTail) {
    if (reset) {
      this.lines = []
      this.partial = ''
    }
    const pieces = (this.partial + content).split('\n')
    const last = pieces.pop()!
    for (const line of pieces) this.lines.push(this.fold(line))
    this.partial = this.fold(last)
    if (this.lines.length > mostLines) this.lines = this.lines.slice(-mostLines / 2)
  }

  /** Adds all but the end of a line that is too long, and returns that end. */
  private fold(line: string) {
    let start = 0
    for (; line.length - start > longestLine; start += longestLine) this.lines.push(line.slice(start, start + longestLine))
    return line.slice(start)
  }
}

/** Looks for a text in the lines of a log, a little at a time: all of a long log would hold the page up. */
export class LogSearch {
  found: string[] = []
  ended = false
  private lines: string[] = []
  private next = 0
  private text: string

  constructor(text: string) {
    this.text = text.toLowerCase()
  }

  matches = (line: string) => line.toLowerCase().includes(this.text)

  /** Looks on for a few milliseconds. */
  advance(lines: string[], time = 6) {
    if (lines !== this.lines) {
      this.lines = lines
      this.next = 0
      this.found = []
    }
    const end = performance.now() + time
    while (this.next < lines.length && performance.now() < end) {
      const until = Math.min(this.next + 500, lines.length)
      for (; this.next < until; this.next++) if (this.matches(lines[this.next]!)) this.found.push(lines[this.next]!)
    }
    this.ended = this.next === lines.length
  }
}

/** Whether Java could not read the game's classes, which it says at once. */
export const tellsOldJava = ({ lines }: LogText) =>
  lines.slice(0, 200).some(line => line.includes('java.lang.UnsupportedClassVersionError'))
