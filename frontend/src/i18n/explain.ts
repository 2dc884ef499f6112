import type { TextKey } from './translate'

/** What a player can make of the native side's errors, whose own texts are for whoever looks into them. */
const explanations: [RegExp, TextKey][] = [
  [/Could not resolve host|Could not connect|Couldn't connect|Failed to connect/, 'page.error.offline'],
  [/No space left on device/, 'page.error.diskFull'],
  [/\bDownload \{/, 'page.error.download'],
  [/\bLoaderVersionNotFound\b/, 'page.error.noLoader'],
  [/\bVersionNotFound\b/, 'page.error.noVersion'],
  [/^authentication failed: Declined$/, 'page.error.declined'],
  [/^authentication failed: TimedOut$/, 'page.error.signInTimedOut'],
  [/^authentication failed: DoesNotOwnGame$/, 'page.error.noGame'],
]

export const explain = (error: string) => explanations.find(([sign]) => sign.test(error))?.[1]
