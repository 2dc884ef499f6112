import type { Translate } from '../../i18n/TranslationScope'
import type { Instance, ModpackStatus } from '../../native/records'

/** What the next launch does to the pack besides playing. */
export function packWork({ pack, modpack_locked, share }: Instance, status: ModpackStatus | null) {
  if (pack.kind === 'none' || !status) return null
  if (!status.installed_version) return 'install'
  return status.update_available && modpack_locked && !share ? 'update' : null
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
