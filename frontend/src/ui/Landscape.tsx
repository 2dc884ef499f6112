import { memo } from 'react'
import { numbersFrom } from './numbersFrom'
import { colorsFrom, sceneStyle, type SceneColors } from './sceneColors'

/** How wide trees are, in blocks from the top down: firs, and those with a round crown. */
const smallTrees = [
  [1, 3, 3, 5, 5, 7, 1, 1],
  [3, 5, 7, 7, 5, 1, 1, 1],
]
const trees = [
  [1, 1, 3, 3, 5, 3, 5, 7, 5, 7, 9, 9, 1, 1, 1],
  [1, 3, 3, 5, 5, 3, 5, 7, 7, 1, 1],
  [5, 7, 9, 11, 11, 9, 7, 1, 1, 1, 1],
  [3, 5, 7, 7, 5, 1, 1, 1],
]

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
  const kinds = columns > 100 ? trees : smallTrees
  const wood = (tops: number[]) => {
    let path = ''
    for (let i = 4 + Math.floor(random() * 8); i < columns - 4; i += 9 + Math.floor(random() * 16)) {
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
  let clouds = ''
  for (let x = random() * 10; x < columns; x += 20 + random() * 20) {
    const [y, length] = [Math.round(random() * (rows * 0.3 + sky)) - sky + 1, 6 + Math.floor(random() * 7)]
    clouds += box(Math.round(x), y, length, 1) + box(Math.round(x) + 2, y - 1, length - 3 - Math.floor(random() * 2), 1)
  }
  return {
    stars,
    clouds,
    sun: { x: sunAt, y: Math.max(size / 2 - sky, horizon - size - random() * size), size },
    far: outline(far),
    middle: outline(middle),
    wood: wood(middle),
    near: outline(near),
  }
}

interface Props {
  /** Each text has a landscape of its own. */
  seed: string
  /** Its colours; else they come from the seed as well. */
  colors?: SceneColors | null
  /** Its size in blocks. */
  columns?: number
  rows?: number
  /** So much more sky, in blocks. */
  sky?: number
  className?: string
}

/**
 * A landscape of blocks in colours of its own, for where a picture is missing: by night, or by day in the light theme.
 * Its foreground has the colour of a card, or `--ground`, so that it runs into what lies below.
 */
export const Landscape = memo(function Landscape({ seed, colors, columns = 60, rows = 20, sky = 0, className = '' }: Props) {
  const { stars, clouds, sun, far, middle, wood, near } = draw(seed, columns, rows, sky)
  return (
    <svg
      aria-hidden
      viewBox={`0 ${-sky} ${columns} ${rows + sky}`}
      preserveAspectRatio="xMidYMax slice"
      fill="currentColor"
      style={sceneStyle(colors ?? colorsFrom(seed))}
      className={`scene ${className}`}
    >
      <path d={stars} className="scene-stars" />
      <g className="scene-sun">
        <path d={box(sun.x - sun.size / 3, sun.y - sun.size / 3, (sun.size * 5) / 3)} opacity="0.2" />
        <path d={box(sun.x, sun.y, sun.size)} />
      </g>
      <path d={clouds} className="scene-clouds" />
      <path d={far} className="scene-far" />
      <path d={middle} className="scene-middle" />
      <path d={wood} className="scene-wood" />
      <path d={near} className="fill-(--ground,var(--color-ink-850))" />
    </svg>
  )
})
