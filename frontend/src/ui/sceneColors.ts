import { useEffect, useState, type CSSProperties } from 'react'
import { readableSource } from './images'
import { numbersFrom } from './numbersFrom'

/** What a landscape is coloured with, as OKLCH has it. */
export interface SceneColors {
  /** In degrees. */
  hue: number
  chroma: number
  /** The hue of sky and sun. */
  sky: number
}

const usualChroma = 0.125

export const sceneStyle = ({ hue, chroma, sky }: SceneColors) =>
  ({ '--hue': hue, '--chroma': chroma, '--sky-hue': sky }) as CSSProperties

const ofHue = (hue: number): SceneColors => ({ hue, chroma: usualChroma, sky: hue })

/** The colours of something that has none of its own: one of twelve hues that are easily told apart. */
export function colorsFrom(seed: string) {
  const random = numbersFrom(seed)
  for (let i = 0; i < 3; i++) random() // the first numbers of similar texts are similar
  return ofHue(Math.floor(random() * 12) * 30 + 10)
}

const glyphHues: Record<string, number> = { gem: 190, sword: 250, heart: 10, star: 85, zap: 305, crown: 60, shield: 150 }

/** The colours of a built-in icon; of the instance's id where there is no icon. */
export function plainColors(id: string, icon: string | null) {
  const hue = glyphHues[icon?.slice('builtin:'.length) ?? '']
  return hue === undefined ? colorsFrom(id) : ofHue(hue)
}

/** The hue, in degrees, and the chroma of a colour whose parts go from 0 to 255. */
function hueAndChroma(color: number[]) {
  const [r, g, b] = color.map(part => (part / 255) ** 2.2) as [number, number, number]
  const l = Math.cbrt(0.4122 * r + 0.5363 * g + 0.0514 * b)
  const m = Math.cbrt(0.2119 * r + 0.6807 * g + 0.1074 * b)
  const s = Math.cbrt(0.0883 * r + 0.2817 * g + 0.63 * b)
  const [greenRed, blueYellow] = [1.978 * l - 2.4286 * m + 0.4506 * s, 0.0259 * l + 0.7828 * m - 0.8087 * s]
  return { hue: ((Math.atan2(blueYellow, greenRed) * 180) / Math.PI + 360) % 360, chroma: Math.hypot(greenRed, blueYellow) }
}

const sector = 30

/** The two hues that a picture shows most, given its pixels as a canvas has them. */
export function colorsOf(pixels: ArrayLike<number>): SceneColors {
  const weights = Array.from({ length: 360 / sector }, () => 0)
  const turns = [...weights]
  let seen = 0
  for (let i = 0; i < pixels.length; i += 4) {
    if (pixels[i + 3]! < 128) continue
    seen++
    const { hue, chroma } = hueAndChroma([pixels[i]!, pixels[i + 1]!, pixels[i + 2]!])
    if (chroma < 0.03) continue // grey has no hue
    const at = Math.floor(hue / sector)
    weights[at]! += chroma
    turns[at]! += chroma * hue
  }
  const [first, second] = weights.map((weight, at) => ({ weight, hue: turns[at]! / weight })).sort((a, b) => b.weight - a.weight)
  if (!first!.weight) return { hue: 250, chroma: 0.015, sky: 250 }
  // A picture with little colour has a quiet landscape.
  const chroma = Math.min(usualChroma, 0.03 + (first!.weight / seen) * 2)
  return { hue: first!.hue, chroma, sky: second!.weight > first!.weight / 4 ? second!.hue : first!.hue }
}

const side = 24 // pixels are enough

async function readColors(icon: string) {
  const image = new Image()
  image.src = (await readableSource(icon)) ?? ''
  await image.decode()
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = side
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  context.drawImage(image, 0, 0, side, side)
  return colorsOf(context.getImageData(0, 0, side, side).data)
}

/** What is known of icons, so that a landscape that shows again has its colours at once. */
const known = new Map<string, SceneColors>()

/** The colours of an instance's icon; those of its id while it has none, or none that can be read. */
export function useInstanceColors(id: string, icon: string | null) {
  const [, setRead] = useState<SceneColors>()
  const isPicture = icon !== null && !icon.startsWith('builtin:')
  useEffect(() => {
    if (!isPicture || known.has(icon)) return
    let stale = false
    readColors(icon).then(
      colors => {
        known.set(icon, colors)
        if (!stale) setRead(colors)
      },
      () => {}, // it may be gone
    )
    return () => void (stale = true)
  }, [icon, isPicture])
  return (icon && known.get(icon)) || plainColors(id, icon)
}
