import { useTranslate } from '../i18n/TranslationScope'
import { call, errorText } from '../native/transport'
import { pushToast, removeToast, upsertProgressToast } from './toasts'
import { useNative } from './useNative'

/** The saved setups for packs of an instance. One may belong to its share. */
export const useExportConfigs = (instanceId: string) =>
  useNative(`export-configs:${instanceId}`, () => call('list_export_configs', { instanceId }))

/** Writes a pack, says how it goes, and shows the file. Answers whether there is one. */
export function useExport(instanceId: string) {
  const t = useTranslate()
  return async (write: () => Promise<string>) => {
    const toast = `export:${instanceId}`
    const cancel = () => void call('cancel_op', { instanceId }).catch(() => {})
    upsertProgressToast(toast, t('instanceSettings.export.exportingToast'), null, cancel)
    try {
      const path = await write()
      pushToast(t('instanceSettings.export.exportedToast', { path }), 'success')
      call('reveal_path', { path }).catch(() => {})
      return true
    } catch (error) {
      pushToast(errorText(error), 'error')
      return false
    } finally {
      removeToast(toast)
    }
  }
}
