import { memo } from 'react'

/** Numbers from 0 to 1, always the same ones for the same text. */
function numbersFrom(seed: string) {
  let state = 2166136261
  for (const letter of seed) state = Math.imul(state ^ letter.charCodeAt(0), 16777619)
  return () => {
    state = Math.imul(state ^ (state >>> 15), 739982445) + 0x6d2b79f5
    return ((state ^ (state >>> 13)) >>> 0) / 2 ** 32
  }
}

const block = 6
const columns = 60
const ground = 120

const square = (x: number, y: number, width: number, height = width) => `M${x} ${y}h${width}v${height}h${-width}z`

/** The heights of a range of hills, column by column, in blocks. */
function hills(random: () => number, base: number, rise: number) {
  const [slow, quick, from, to] = [0.1 + random() * 0.08, 0.25 + random() * 0.15, random() * 6, random() * 6]
  return Array.from({ length: columns }, (_, i) =>
    Math.round(base + rise * Math.sin(i * slow + from) + rise * 0.4 * Math.sin(i * quick + to)),
  )
}

const outline = (heights: number[]) =>
  `M0 ${ground}` + heights.map((height, i) => `V${ground - height * block}H${(i + 1) * block}`).join('') + `V${ground}z`

function trees(random: () => number, heights: number[]) {
  let path = ''
  for (let i = 2 + Math.floor(random() * 5); i < columns - 3; i += 4 + Math.floor(random() * 11)) {
    const foot = ground - heights[i]! * block
    const trunk = 2 + Math.floor(random() * 2)
    path += square(i * block, foot - (trunk + 3) * block, block, (trunk + 3) * block)
    path += square((i - 1) * block, foot - (trunk + 2) * block, block * 3, block * 2)
  }
  return path
}

function draw(seed: string) {
  const random = numbersFrom(seed)
  const [far, middle, near] = [hills(random, 10, 3), hills(random, 6, 2.5), hills(random, 3, 1.4)]
  let stars = ''
  for (let i = 0; i < 16; i++) stars += square(Math.round(random() * 360), Math.round(random() * 60), 1.5)
  const column = 15 + Math.floor(random() * 30)
  const below = [column, column + 1, column + 2]
  const horizon = ground - Math.max(...below.map(i => Math.max(far[i]!, middle[i]! + 5))) * block // a tree has 5
  return {
    stars,
    sun: { x: column * block, y: Math.max(8, horizon - 15 - random() * 20) },
    far: outline(far),
    middle: outline(middle) + trees(random, middle),
    near: outline(near),
  }
}

/** A landscape of blocks in the colour of the text: for each seed one of its own. Stands where a picture is missing. */
export const Landscape = memo(function Landscape({ seed, className = '' }: { seed: string; className?: string }) {
  const { stars, sun, far, middle, near } = draw(seed)
  return (
    <svg
      aria-hidden
      viewBox={`0 0 ${columns * block} ${ground}`}
      preserveAspectRatio="xMidYMax slice"
      fill="currentColor"
      className={`bg-linear-to-b from-current/5 to-current/25 ${className}`}
    >
      <path d={stars} opacity="0.5" />
      <path d={square(sun.x - 6, sun.y - 6, 30)} opacity="0.15" />
      <path d={square(sun.x, sun.y, 18)} opacity="0.85" />
      <path d={far} style={{ fill: 'color-mix(in oklab, currentColor 32%, var(--color-ink-900))' }} />
      <path d={middle} style={{ fill: 'color-mix(in oklab, currentColor 62%, var(--color-ink-900))' }} />
      <path d={near} className="fill-(--ground,var(--color-ink-850))" />
    </svg>
  )
})
