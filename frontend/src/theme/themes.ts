import type { TextKey } from '../i18n/translate'

export interface Theme {
  id: string
  label: TextKey
  /** The class on the root element; none for the default colours. */
  className?: string
  /** The accent that comes with the theme; null restores the default. */
  accent: string | null
}

/** In the order in which pickers offer them. */
export const themes: Theme[] = [
  { id: 'system', label: 'theme.matchSystem', accent: null },
  { id: 'ambrel-grey', label: 'theme.grey', className: 'theme-grey', accent: null },
  { id: 'ambrel-dark', label: 'theme.oled', className: 'theme-dark', accent: null },
  { id: 'ambrel-ocean', label: 'theme.ocean', className: 'theme-ocean', accent: '#06b6d4' },
  { id: 'ambrel-mocha', label: 'theme.mocha', className: 'theme-mocha', accent: '#f97316' },
  { id: 'ambrel-nord', label: 'theme.nord', className: 'theme-nord', accent: '#3b82f6' },
  { id: 'ambrel-rose', label: 'theme.rose', className: 'theme-rose', accent: '#ec4899' },
  { id: 'ambrel-amethyst', label: 'theme.amethyst', className: 'theme-amethyst', accent: '#8b5cf6' },
  { id: 'ambrel-crimson', label: 'theme.crimson', className: 'theme-crimson', accent: '#ef4444' },
  { id: 'ambrel-forest', label: 'theme.forest', className: 'theme-forest', accent: '#10b981' },
  { id: 'ambrel-light', label: 'theme.light', className: 'theme-light', accent: null },
]

export const themeAccent = (id: string) => themes.find(theme => theme.id === id)?.accent ?? null

const prefersLight = () => matchMedia('(prefers-color-scheme: light)')

export interface Look {
  theme: string
  reduceMotion: boolean
  highContrast: boolean
  accent?: string | null | undefined
}

const memory = 'vornick.look'

/** Keeps the look for the next start, which shows it before it has read the settings. */
export function rememberLook(look: Look) {
  try {
    localStorage.setItem(memory, JSON.stringify(look))
  } catch {
    // The next start then begins in the usual colours.
  }
}

export function lastLook(): Look {
  const usual = { theme: 'ambrel-grey', reduceMotion: false, highContrast: false }
  try {
    return { ...usual, ...(JSON.parse(localStorage.getItem(memory) ?? '{}') as Partial<Look>) }
  } catch {
    return usual
  }
}

/** Returns the function that stops following the system's preference. */
export function applyLook({ theme, reduceMotion, highContrast }: Look): () => void {
  const classes = document.documentElement.classList
  classes.toggle('reduce-motion', reduceMotion)
  classes.toggle('theme-contrast', highContrast)

  const setTheme = () => {
    const id = theme !== 'system' ? theme : prefersLight().matches ? 'ambrel-light' : 'ambrel-dark'
    for (const { id: other, className } of themes) if (className) classes.toggle(className, other === id)
  }
  setTheme()
  if (theme !== 'system') return () => {}
  const media = prefersLight()
  media.addEventListener('change', setTheme)
  return () => media.removeEventListener('change', setTheme)
}
