/** The default accent; choosing it means having no accent of one's own. */
export const brandColor = '#ff9400'

export const accentPresets = [
  brandColor,
  '#10b981',
  '#14b8a6',
  '#06b6d4',
  '#3b82f6',
  '#6366f1',
  '#8b5cf6',
  '#a855f7',
  '#ec4899',
  '#f43f5e',
  '#ef4444',
  '#f97316',
  '#f59e0b',
  '#eab308',
  '#84cc16',
  '#9b9b9b',
]

type Triple = [number, number, number]

export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high)

export function hexToRgb(hex: string): Triple {
  const digits = hex.replace('#', '')
  const full = digits.length === 3 ? [...digits].map(d => d + d).join('') : digits
  return [0, 2, 4].map(at => parseInt(full.slice(at, at + 2), 16)) as Triple
}

export const rgbToHex = (rgb: Triple) =>
  '#' + rgb.map(c => clamp(Math.round(c), 0, 255).toString(16).padStart(2, '0')).join('')

/** Degrees, 0 to 360. */
export function hueOf([r, g, b]: Triple) {
  const max = Math.max(r, g, b)
  const range = max - Math.min(r, g, b)
  if (range === 0) return 0
  const sixth = max === r ? ((g - b) / range + 6) % 6 : max === g ? (b - r) / range + 2 : (r - g) / range + 4
  return sixth * 60
}

/** Hue in degrees, saturation and lightness in percent. */
export function hexToHsl(hex: string): Triple {
  const rgb = hexToRgb(hex).map(c => c / 255) as Triple
  const max = Math.max(...rgb)
  const min = Math.min(...rgb)
  const lightness = (max + min) / 2
  const saturation = max === min ? 0 : (max - min) / (lightness > 0.5 ? 2 - max - min : max + min)
  return [hueOf(rgb), saturation * 100, lightness * 100]
}

export function hslToHex(hue: number, saturation: number, lightness: number) {
  const l = lightness / 100
  const reach = (saturation / 100) * Math.min(l, 1 - l)
  const channel = (n: number) => {
    const k = (n + hue / 30) % 12
    return 255 * (l - reach * clamp(Math.min(k - 3, 9 - k), -1, 1))
  }
  return rgbToHex([channel(0), channel(8), channel(4)])
}

/** The five steps 300 to 700, light to dark, around the chosen colour. */
export function accentScale(hex: string) {
  const [hue, saturation, lightness] = hexToHsl(hex)
  const step = (lighter: number, stronger: number) =>
    hslToHex(hue, clamp(saturation + stronger, 0, 100), clamp(lightness + lighter, 4, 96))
  return { 300: step(16, 0), 400: step(8, 0), 500: hex, 600: step(-9, 2), 700: step(-19, 4) }
}

/** Black or white text, whichever reads better on the colour. */
export function textOn(hex: string) {
  const [r, g, b] = hexToRgb(hex).map(c => (c / 255) ** 2.2) as Triple
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 0.18 ? '#17120a' : '#ffffff'
}

/** Colours whatever lies within an element of the class `own-accent` with this style. */
export function accentStyle(hex: string) {
  const steps = Object.entries(accentScale(hex)).map(([step, color]) => [`--color-ambrel-${step}`, color])
  return Object.fromEntries([...steps, ['--color-on-accent', textOn(hex)]]) as Record<string, string>
}

/** Colours the whole page; without a colour the theme's own accent applies. */
export function applyAccent(hex: string | null | undefined) {
  const { style } = document.documentElement
  for (const [name, color] of Object.entries(accentStyle(hex ?? brandColor)))
    if (hex) style.setProperty(name, color)
    else style.removeProperty(name)
}
