import { useTranslate } from '../i18n/TranslationScope'
import { call, errorText, on } from '../native/transport'
import { pushToast, removeToast, upsertProgressToast } from './toasts'
import { clearError, showError } from './ui'
import { useNative } from './useNative'

/** The saved setups for packs of an instance. One may belong to its share. */
export const useExportConfigs = (instanceId: string) =>
  useNative(`export-configs:${instanceId}`, () => call('list_export_configs', { instanceId }))

/** Writes a pack, tells how far it is, and shows the file. The player can cancel it. */
export function useExport(instanceId: string) {
  const t = useTranslate()
  return async (write: () => Promise<string>) => {
    const key = `export:${instanceId}`
    let cancelled = false
    const cancel = () => {
      cancelled = true
      call('cancel_op', { instanceId: key }).catch(() => {})
    }
    const show = (percent: number | null) => upsertProgressToast(key, t('instanceSettings.export.exportingToast'), percent, cancel)
    let notOptional: readonly string[] = []
    const stopListening = on('export://progress', ({ instance_id, done_bytes, total_bytes, not_optional }) => {
      if (instance_id === instanceId) notOptional = not_optional
      if (instance_id === instanceId && total_bytes > 0) show(Math.floor((done_bytes / total_bytes) * 100))
    })
    clearError()
    show(null)
    try {
      const path = await write()
      pushToast(t('instanceSettings.export.exportedToast', { path }), 'success')
      if (notOptional.length > 0) pushToast(t('instanceSettings.export.notOptionalToast', { mods: notOptional.slice(0, 5).join(', ') + (notOptional.length > 5 ? ', …' : '') }))
      call('reveal_path', { path }).catch(() => {})
    } catch (error) {
      if (!cancelled) showError(errorText(error))
    } finally {
      stopListening()
      removeToast(key)
    }
  }
}
