import type { Translate } from '../../i18n/TranslationScope'
import type { Instance, ModpackStatus } from '../../native/records'
import { followsSource } from '../../state/packs'

/** Whether the pack's source has another version. The core also counts files that are missing as an update. */
export const hasUpdate = (instance: Instance, status: ModpackStatus) =>
  followsSource(instance) && status.update_available && status.latest_version !== status.installed_version && !instance.share

/** What the next launch does to the pack besides playing. */
export function packWork(instance: Instance, status: ModpackStatus | null) {
  if (!status) return null
  if (!status.installed_version && !status.playable) return 'install'
  return hasUpdate(instance, status) && instance.modpack_locked ? 'update' : null
}

const mostNames = 5

/** The files that an installation waits for, else those that are missing, by their reasons. */
export function missingFiles({ stopped, failures, failed }: Pick<ModpackStatus, 'stopped' | 'failures' | 'failed'>, t: Translate) {
  const known = stopped?.failures ?? failures
  const byReason = new Map<string, string[]>()
  for (const { path, reason } of known.length > 0 ? known : failed.map(path => ({ path, reason: t('play.failure.unknown') }))) {
    const answer = reason.replace(/^GET \S+ -> /, '') // each file has an address of its own
    byReason.set(answer, [...(byReason.get(answer) ?? []), path.split('/').at(-1) || path])
  }
  return [...byReason].map(([reason, names]) => {
    const others = names.length > mostNames ? ` +${names.length - mostNames}` : ''
    return { reason, names: names.slice(0, mostNames).join(', ') + others, count: names.length }
  })
}
