import type { Translate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import type { WorldInfo } from '../../native/records'

export const modes = ['survival', 'creative', 'adventure', 'spectator'] as const
const difficulties = ['peaceful', 'easy', 'normal', 'hard'] as const

/** The game writes all of these into every world. */
export const isDamaged = (world: WorldInfo) => world.game_mode < 0 && !world.last_played && world.version_name === null

/** null: the world does not say. */
export function modeKey(mode: number): TextKey | null {
  const name = modes[mode]
  return name ? `worlds.mode.${name}` : null
}
export function difficultyKey({ difficulty, hardcore }: WorldInfo): TextKey | null {
  if (hardcore) return 'worlds.hardcore'
  const name = difficulties[difficulty]
  return name ? `worlds.diff.${name}` : null
}

export interface Filters {
  text: string
  /** "all", or a game mode's number. */
  mode: string
  starred: boolean
}
export const noFilters: Filters = { text: '', mode: 'all', starred: false }

/** Those that the user wants to see: starred ones first, then the last played. */
export function arrange(worlds: readonly WorldInfo[], { text, mode, starred }: Filters) {
  const wanted = text.trim().toLowerCase()
  return worlds
    .filter(world => !starred || world.starred)
    .filter(world => mode === 'all' || String(world.game_mode) === mode)
    .filter(world => world.name.toLowerCase().includes(wanted))
    .sort((a, b) => Number(b.starred) - Number(a.starred) || b.last_played - a.last_played)
}

export function formatLastPlayed(t: Translate, time: number, now = Date.now()) {
  if (!time) return t('worlds.time.never')
  const minutes = Math.floor((now - time) / 60_000)
  if (minutes < 1) return t('worlds.time.justNow')
  if (minutes < 60) return t('worlds.time.minsAgo', { n: minutes })
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return t('worlds.time.hoursAgo', { n: hours })
  const days = Math.floor(hours / 24)
  return days < 30 ? t('worlds.time.daysAgo', { n: days }) : new Date(time).toLocaleDateString()
}
