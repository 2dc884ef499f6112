import type { CSSProperties } from 'react'
import { textOn } from '../../theme/accent'

/** The colours of places that packs and content come from: steps 300 to 700 of the accent. */
const palettes = {
  modrinth: ['#86efac', '#4ade80', '#22c55e', '#16a34a', '#15803d'],
  curseforge: ['#fdba74', '#fb923c', '#f97316', '#ea580c', '#c2410c'],
  packwiz: ['#f9a8d4', '#f472b6', '#ec4899', '#db2777', '#be185d'],
  import: ['#93c5fd', '#60a5fa', '#3b82f6', '#2563eb', '#1d4ed8'],
}

/** Colours what lies within an element of the class `own-accent`; an unknown place keeps the page's accent. */
export function placeAccent(place: string): CSSProperties {
  const palette = palettes[place as keyof typeof palettes] as string[] | undefined
  if (!palette) return {}
  const steps = palette.map((color, index) => [`--color-ambrel-${index + 3}00`, color])
  return Object.fromEntries([...steps, ['--color-on-accent', textOn(palette[2]!)]]) as CSSProperties
}
