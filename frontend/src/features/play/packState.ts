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

/** The files that are missing, in one block for each reason. */
export function failureSummary({ failures, failed }: Pick<ModpackStatus, 'failures' | 'failed'>, t: Translate) {
  const entries = failures.length > 0 ? failures : failed.map(path => ({ path, reason: t('play.failure.unknown') }))
  const byReason = new Map<string, string[]>()
  for (const { path, reason } of entries)
    byReason.set(reason, [...(byReason.get(reason) ?? []), path.split('/').at(-1) || path])
  const blocks = [...byReason].map(([reason, names]) => {
    const others = names.length > 1 ? ` +${names.length - 1}` : ''
    return `• ${names.length}× ${reason}\n   ${names[0]}${others}`
  })
  return [t('play.filesFailed', { count: entries.length }), ...blocks].join('\n')
}
