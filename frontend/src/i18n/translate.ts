import { english } from './english'

type Leaves<T> = { [K in keyof T & string]: T[K] extends string ? K : `${K}.${Leaves<T[K]>}` }[keyof T & string]

/** The dotted name of a text, as in "common.cancel". */
export type TextKey = Leaves<typeof english>
export type Values = Record<string, string | number>

type Table = Map<string, string>

function flatten(texts: object, path = '', table: Table = new Map()): Table {
  for (const [name, value] of Object.entries(texts)) {
    if (typeof value === 'object' && value !== null) flatten(value, `${path}${name}.`, table)
    else table.set(path + name, String(value))
  }
  return table
}

/** The text of a dotted name. */
function textAt(texts: object, key: string) {
  let found: unknown = texts
  for (const name of key.split('.')) found = (found as Record<string, unknown> | undefined)?.[name]
  return typeof found === 'string' ? found : undefined
}

/** A language that is translated this far, in percent, is offered; and from the second figure on, as complete. */
const offeredAbove = 40
const completeFrom = 95

const labels: Record<string, string> = {
  'en': 'English',
  'en-PT': 'Pirate Speak',
  'lol': 'LOLCAT',
  'af': 'Afrikaans',
  'ar': 'العربية',
  'bg': 'Български',
  'ca': 'Català',
  'cs': 'Čeština',
  'da': 'Dansk',
  'de': 'Deutsch',
  'el': 'Ελληνικά',
  'es': 'Español',
  'et': 'Eesti',
  'fa': 'فارسی',
  'fi': 'Suomi',
  'fil': 'Filipino',
  'fr': 'Français',
  'he': 'עברית',
  'hi': 'हिन्दी',
  'hr': 'Hrvatski',
  'hu': 'Magyar',
  'id': 'Bahasa Indonesia',
  'it': 'Italiano',
  'ja': '日本語',
  'ko': '한국어',
  'lt': 'Lietuvių',
  'lv': 'Latviešu',
  'ms': 'Bahasa Melayu',
  'nb': 'Norsk bokmål',
  'nl': 'Nederlands',
  'pl': 'Polski',
  'pt': 'Português',
  'pt-BR': 'Português (Brasil)',
  'ro': 'Română',
  'ru': 'Русский',
  'sk': 'Slovenčina',
  'sr': 'Српски',
  'sv': 'Svenska',
  'th': 'ไทย',
  'tr': 'Türkçe',
  'uk': 'Українська',
  'vi': 'Tiếng Việt',
  'zh': '中文',
  'zh-CN': '中文（简体）',
  'zh-TW': '中文（繁體）',
}

export interface Language {
  id: string
  label: string
  complete: boolean
}

/** Reads the translations of `texts`, by language code, that are far enough along to be offered. */
export function loadLanguages(texts: object, files: Record<string, object>) {
  const tables = new Map<string, Table>()
  const languages: Language[] = []
  const original = { id: 'en', label: 'English', complete: true }
  // A list of all texts would hold up the start of the page.
  if (Object.keys(files).length === 0) return { tables, languages: [original] }
  const source = flatten(texts)
  for (const [id, translated] of Object.entries(files)) {
    const table = new Map([...flatten(translated)].filter(([key, text]) => source.has(key) && text.trim() !== ''))
    const percent = Math.floor((table.size / source.size) * 100)
    if (percent <= offeredAbove) continue
    tables.set(id, table)
    languages.push({ id, label: labels[id] ?? id, complete: percent >= completeFrom })
  }
  languages.sort((a, b) => a.id.localeCompare(b.id))
  return { tables, languages: [original, ...languages] }
}

const files = import.meta.glob<object>('../locales/*.json', { eager: true, import: 'default' })
const byCode = Object.fromEntries(Object.entries(files).map(([path, texts]) => [path.slice(11, -5), texts]))
const { tables, languages } = loadLanguages(english, byCode)

/** What the language pickers list, in order. */
export const availableLanguages = languages

/** Replaces letters and digits outside of placeholders, so that texts that are not in the tables stand out. */
export const pseudoLocalize = (text: string) =>
  text.replace(/\{[^}]*\}?|[A-Z]|[a-z0-9]/g, part => (part[0] === '{' ? part : part < 'a' && part > '9' ? 'X' : 'x'))

const fill = (text: string, values: Values) =>
  text.replace(/\{(\w+)\}/g, (hole, name: string) => (Object.hasOwn(values, name) ? String(values[name]) : hole))

export interface Options {
  locale?: string | undefined
  pseudo?: boolean | undefined
  vars?: Values | undefined
}

/** The text in the language; else in English; else the key. A text whose `count` is 1 may have a form "KEY_one". */
export function translate(key: TextKey, { locale = 'en', pseudo = false, vars }: Options = {}): string {
  const find = (read: (name: string) => string | undefined) => (vars?.count === 1 ? read(`${key}_one`) : undefined) ?? read(key)
  const text = find(name => tables.get(locale)?.get(name)) ?? find(name => textAt(english, name)) ?? key
  const shown = pseudo ? pseudoLocalize(text) : text
  return vars ? fill(shown, vars) : shown
}
