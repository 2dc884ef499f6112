import { memo, type CSSProperties } from 'react'

/** Numbers from 0 to 1, always the same ones for the same text. */
export function numbersFrom(seed: string) {
  let state = 2166136261
  for (const letter of seed) state = Math.imul(state ^ letter.charCodeAt(0), 16777619)
  return () => {
    state = Math.imul(state ^ (state >>> 15), 739982445) + 0x6d2b79f5
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32
  }
}

/** How wide trees are, in blocks from the top down. Small pictures have the simple one alone. */
const simpleTree = [1, 3, 3, 1, 1, 1]
const trees = [
  [3, 5, 5, 5, 1, 1, 1],
  [3, 5, 7, 7, 5, 1, 1],
  [1, 1, 3, 3, 1, 3, 5, 5, 3, 5, 7, 1, 1],
  [1, 3, 1, 3, 5, 3, 5, 1, 1],
]
/** The hue of a landscape, in degrees: one of twelve that are easily told apart. */
function hueFrom(seed: string) {
  const random = numbersFrom(seed)
  for (let i = 0; i < 3; i++) random() // the first numbers of similar texts are similar
  return Math.floor(random() * 12) * 30 + 10
}

export const box = (x: number, y: number, width: number, height = width) => `M${x} ${y}h${width}v${height}h${-width}z`

/** The paths of a landscape. All lengths are in blocks. */
function draw(seed: string, columns: number, rows: number, sky: number) {
  const random = numbersFrom(seed)

  const hills = (base: number, rise: number) => {
    const [slow, quick, from, to] = [0.1 + random() * 0.08, 0.25 + random() * 0.15, random() * 6, random() * 6]
    const height = (x: number) => base + rise * Math.sin(x * slow + from) + rise * 0.4 * Math.sin(x * quick + to)
    return Array.from({ length: columns }, (_, i) => rows - Math.round(rows * height((i * 60) / columns)))
  }
  const outline = (tops: number[]) => `M0 ${rows}${tops.map((top, i) => `V${top}H${i + 1}`).join('')}V${rows}z`
  const kinds = columns > 100 ? trees : [simpleTree]
  const wood = (tops: number[]) => {
    let path = ''
    for (let i = 2 + Math.floor(random() * 5); i < columns - 3; i += 4 + Math.floor(random() * 11)) {
      const tree = kinds[Math.floor(random() * kinds.length)]!
      const top = tops[i]! - tree.length + Math.floor(random() * 2) // some stand deeper in the ground
      tree.forEach((width, row) => (path += box(i - (width - 1) / 2, top + row, width, 1)))
    }
    return path
  }

  const [far, middle, near] = [hills(0.5, 0.15), hills(0.3, 0.125), hills(0.15, 0.07)]
  const sunAt = Math.floor(columns * (0.25 + random() * 0.5))
  const size = Math.round(columns / 20)
  const under = (tops: number[]) => Math.min(...tops.slice(sunAt, sunAt + size))
  const horizon = Math.min(under(far), under(middle) - Math.max(...kinds.map(tree => tree.length)))
  let stars = ''
  for (let i = 0; i < (columns * (rows + sky)) / 75; i++)
    stars += box(random() * columns, random() * (rows / 2 + sky) - sky, 0.25)
  return {
    stars,
    sun: { x: sunAt, y: Math.max(size / 2 - sky, horizon - size - random() * size), size },
    far: outline(far),
    middle: outline(middle) + wood(middle),
    near: outline(near),
  }
}

interface Props {
  /** Each text has a landscape of its own. */
  seed: string
  /** Its size in blocks. */
  columns?: number
  rows?: number
  /** So much more sky, in blocks. */
  sky?: number
  className?: string
}

/**
 * A landscape of blocks in a colour of its own, for where a picture is missing. Its foreground has the colour of a
 * card, or `--ground`, so that it runs into what lies below.
 */
export const Landscape = memo(function Landscape({ seed, columns = 60, rows = 20, sky = 0, className = '' }: Props) {
  const { stars, sun, far, middle, near } = draw(seed, columns, rows, sky)
  return (
    <svg
      aria-hidden
      viewBox={`0 ${-sky} ${columns} ${rows + sky}`}
      preserveAspectRatio="xMidYMax slice"
      fill="currentColor"
      style={{ '--hue': hueFrom(seed) } as CSSProperties}
      className={`scene bg-linear-to-b from-current/5 to-current/25 ${className}`}
    >
      <path d={stars} opacity="0.5" />
      <g className="scene-sun">
        <path d={box(sun.x - sun.size / 3, sun.y - sun.size / 3, (sun.size * 5) / 3)} opacity="0.15" />
        <path d={box(sun.x, sun.y, sun.size)} />
      </g>
      <path d={far} style={{ fill: 'color-mix(in srgb, currentColor 32%, var(--color-ink-900))' }} />
      <path d={middle} style={{ fill: 'color-mix(in srgb, currentColor 62%, var(--color-ink-900))' }} />
      <path d={near} className="fill-(--ground,var(--color-ink-850))" />
    </svg>
  )
})
