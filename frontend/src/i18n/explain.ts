import type { Failure } from '../native/errors'
import type { TextKey } from './translate'

/** What a player can make of the native side's errors, by their codes. Their own texts are for whoever looks into them. */
const explanations: Record<string, TextKey> = {
  'offline-microsoft': 'page.error.offlineMicrosoft',
  keyring: 'page.error.keyring',
  'no-website': 'updates.noPlace',
  'no-log': 'page.error.noLog',
  'disk-full': 'page.error.diskFull',
  'no-access': 'page.error.noAccess',
  'in-use': 'page.error.inUse',
  unreachable: 'page.error.unreachable',
  'web-page': 'page.error.webPage',
  'curseforge-key': 'page.error.curseforgeKey',
  busy: 'page.error.busy',
  'not-found': 'page.error.notFound',
  'no-address': 'page.error.noAddress',
  'bad-share': 'page.error.badShare',
  installing: 'page.error.installing',
  'no-pack': 'page.error.noPack',
  'bad-pack-file': 'page.error.badPackFile',
  download: 'page.error.download',
  'no-loader': 'page.error.noLoader',
  'no-loader-for-game': 'page.error.noLoaderForGame',
  'loader-ended': 'page.error.loaderEnded',
  'no-java': 'page.error.noJava',
  'no-version': 'page.error.noVersion',
  installation: 'page.error.installation',
  declined: 'page.error.declined',
  'sign-in-timed-out': 'page.error.signInTimedOut',
  'no-game': 'page.error.noGame',
}

export const explain = ({ code }: Failure) => explanations[code ?? '']
