import { memo } from 'react'
import type { Instance } from '../../native/records'
import { CachedImage } from '../../ui/images'
import { box, Landscape, numbersFrom } from '../../ui/Landscape'

/** The instance's wide picture, or its landscape, down to the ground on which the rest of the view stands. */
export function Backdrop({ instance: { id, banner } }: { instance: Instance }) {
  if (!banner)
    return <Landscape seed={id} columns={120} rows={40} sky={33} className="absolute inset-0 size-full [--ground:var(--color-ink-900)]" />
  return (
    <>
      <CachedImage value={banner} className="absolute inset-0 size-full object-cover" />
      <div className="absolute inset-0 bg-linear-to-t from-ink-900 to-transparent to-40%" />
    </>
  )
}

const block = 8

/** A lump of a few blocks that hang together. */
function vein(random: () => number, x: number, y: number, length: number) {
  let path = ''
  for (let i = 0; i < length; i++) {
    path += box(x * block, y * block, block)
    const step = random()
    if (step < 0.4) x++
    else if (step < 0.8) y++
    else x--
  }
  return path
}

/** Stone of another shade, here and there. */
export const Underground = memo(function Underground({ seed }: { seed: string }) {
  const random = numbersFrom(`${seed} below`)
  const at = (from: number, to: number) => Math.floor(from + random() * (to - from))
  const veins = Array.from({ length: 90 }, () => vein(random, at(0, 225), at(0, 36), at(3, 14))).join('')
  return (
    <svg aria-hidden className="absolute right-0 bottom-0 h-full w-[1800px] max-w-none">
      <path d={veins} className="fill-fg/3" />
    </svg>
  )
})
