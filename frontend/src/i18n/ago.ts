const units: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365],
  ['month', 30],
  ['week', 7],
  ['day', 1],
]

/** How many days ago something was, in words: "yesterday", "3 weeks ago". Nothing for a date that cannot be read. */
export function daysAgo(date: string, locale: string, now = new Date()): string | null {
  const then = new Date(date)
  if (Number.isNaN(then.getTime())) return null
  const midnight = (day: Date) => new Date(day).setHours(0, 0, 0, 0)
  const days = Math.max(0, Math.round((midnight(now) - midnight(then)) / 86_400_000))
  const [unit, length] = units.find(([, length]) => days >= length) ?? ['day', 1]
  const known = /^[a-z]{2,3}(-[A-Z]{2})?$/.test(locale) ? Intl.RelativeTimeFormat.supportedLocalesOf(locale) : []
  return new Intl.RelativeTimeFormat([...known, 'en'], { numeric: 'auto' }).format(-Math.floor(days / length), unit)
}
