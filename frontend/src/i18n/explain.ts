import type { TextKey } from './translate'

/** What a player can make of the native side's errors, whose own texts are for whoever looks into them. */
const explanations: [RegExp, TextKey][] = [
  [/Couldn't reach Microsoft/, 'page.error.offlineMicrosoft'],
  [/No space left on device/, 'page.error.diskFull'],
  [
    /Could not resolve host|Failed to connect|Connection (reset|refused|timed out)|Empty reply|took too long to answer|sent nothing for too long/,
    'page.error.unreachable',
  ],
  [/curseforge \S+ -> 403\b/, 'page.error.curseforgeKey'],
  [/-> (429|5\d\d)\b/, 'page.error.busy'],
  [/-> (404|410)\b/, 'page.error.notFound'],
  [/not a web address/, 'page.error.noAddress'],
  [/failed to parse pack\.toml/, 'page.error.noPack'],
  [/\bDownload \{/, 'page.error.download'],
  [/\bLoaderVersionNotFound\b/, 'page.error.noLoader'],
  [/\bVersionNotFound\b/, 'page.error.noVersion'],
  [/^authentication failed: Declined$/, 'page.error.declined'],
  [/^authentication failed: TimedOut$/, 'page.error.signInTimedOut'],
  [/^authentication failed: DoesNotOwnGame$/, 'page.error.noGame'],
]

export const explain = (error: string) => explanations.find(([sign]) => sign.test(error))?.[1]
