// The settings that can be changed by typing: the words for them, and what they take.
import { availableLanguages } from '../i18n/translate'
import type { Instance, LauncherSettings } from '../native/records'

/** The change that a text makes to a record; throws what is wrong with the text. */
type Change<T> = (text: string, record: T) => Partial<T>

interface Key<T> {
  /** Where `settings get` finds it. */
  field: keyof T
  change: Change<T>
}
export type Keys<T> = Readonly<Record<string, Key<T>>>

function readSwitch(text: string) {
  const word = text.toLowerCase()
  if (['1', 'true', 'yes', 'on'].includes(word)) return true
  if (['0', 'false', 'no', 'off'].includes(word)) return false
  throw 'expected true/false'
}

function readWhole(text: string, min: number, max: number) {
  const number = text.trim() === '' ? NaN : Number(text)
  if (!Number.isFinite(number)) throw 'expected a number'
  if (number < min) throw `must be ≥ ${min}`
  if (number > max) throw `must be ≤ ${max}`
  return Math.round(number)
}

const readMemory = (text: string, min: number, max = 65_536) => readWhole(text, min, max)

function readChoice<const T extends string>(text: string, values: readonly T[]) {
  const value = values.find(one => one === text)
  if (value === undefined) throw `expected ${values.join('|')}`
  return value
}

function readSize(text: string): [number, number] {
  const [, width, height] = text.match(/^\s*(\d+)\s*[xX×]\s*(\d+)\s*$/) ?? []
  if (!width || !height) throw 'expected WIDTHxHEIGHT'
  return [readWhole(width, 640, 65_535), readWhole(height, 480, 65_535)]
}

const javaPolicies = ['auto', 'system', 'custom'] as const

const key = <F extends keyof LauncherSettings>(field: F, read: (text: string) => LauncherSettings[F]): Key<LauncherSettings> => ({
  field,
  change: text => ({ [field]: read(text) }),
})
const toggle = (field: keyof LauncherSettings): Key<LauncherSettings> => ({ field, change: text => ({ [field]: readSwitch(text) }) })

/** In the order in which they are offered. */
export const settingsKeys: Keys<LauncherSettings> = {
  'launch-behavior': key('launch_behavior', text => readChoice(text, ['keep', 'hide', 'quit'])),
  'java-policy': key('java_policy', text => readChoice(text, javaPolicies)),
  'max-memory': {
    field: 'default_max_memory_mb',
    change(text, { default_min_memory_mb: min }) {
      const max = readMemory(text, 512)
      return { default_max_memory_mb: max, default_min_memory_mb: Math.min(min, max) }
    },
  },
  'min-memory': {
    field: 'default_min_memory_mb',
    change: (text, { default_max_memory_mb: max }) => ({ default_min_memory_mb: readMemory(text, 256, max) }),
  },
  'download-concurrency': key('download_concurrency', text => readWhole(text, 1, 32)),
  'resolution': key('default_resolution', readSize),
  'locale': key('locale', text => readChoice(text, availableLanguages.map(({ id }) => id))),
  'discord-rpc': toggle('discord_rpc'),
  'reduce-motion': toggle('reduce_motion'),
  'high-contrast': toggle('high_contrast'),
  'close-to-tray': toggle('close_to_tray'),
  'show-featured': toggle('show_featured'),
  'record-playtime': toggle('record_playtime'),
  'show-playtime': toggle('show_playtime'),
  'playtime-hours': toggle('playtime_in_hours'),
  'console-on-launch': toggle('console_on_launch'),
  'console-on-crash': toggle('console_on_crash'),
  'console-on-quit': toggle('console_on_quit'),
  'auto-update': toggle('auto_update'),
  'dev-mode': toggle('dev_mode'),
}

/** Memory is an instance's own or the launcher's as a pair, so `defaults` fill in what is missing. */
export const instanceKeys = (defaults: LauncherSettings): Readonly<Record<string, Change<Instance>>> => ({
  'name': (text, { featured }) => {
    if (featured) throw 'the names of featured instances are fixed'
    if (text.trim() === '') throw 'expected a name'
    return { name: text.trim() }
  },
  'max-memory': (text, { min_memory_mb }) => {
    const max = readMemory(text, 512)
    return { max_memory_mb: max, min_memory_mb: Math.min(min_memory_mb ?? defaults.default_min_memory_mb, max) }
  },
  'min-memory': (text, { max_memory_mb }) => {
    const max = max_memory_mb ?? defaults.default_max_memory_mb
    return { max_memory_mb: max, min_memory_mb: readMemory(text, 256, max) }
  },
  'java-path': text => ({ java_policy: 'custom', java_path: text.trim() || null }),
  'java-policy': text => {
    const java_policy = readChoice(text, javaPolicies)
    return java_policy === 'custom' ? { java_policy } : { java_policy, java_path: null }
  },
  'resolution': text => ({ resolution: readSize(text) }),
  'jvm-args': text => ({ extra_jvm_args: text.split(/\s+/).filter(Boolean) }),
  'notes': text => ({ notes: text.trim() || null }),
})
