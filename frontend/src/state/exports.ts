import { useTranslate } from '../i18n/TranslationScope'
import { call, on } from '../native/transport'
import { pushToast } from './toasts'
import { clearError, showError } from './ui'
import { useNative } from './useNative'

/** The saved setups for packs of an instance. One may belong to its share. */
export const useExportConfigs = (instanceId: string) =>
  useNative(`export-configs:${instanceId}`, () => call('list_export_configs', { instanceId }))

/** An export under way. */
export interface ExportRun {
  /** Whole percent, once it is known. */
  percent: number | null
  cancel: () => void
}

/** Answers what writes a pack, tells `onRun` how far it is, and then shows the file. */
export function useExport(instanceId: string, onRun: (run: ExportRun | null) => void) {
  const t = useTranslate()
  return async (write: () => Promise<string>) => {
    let cancelled = false
    const cancel = () => {
      cancelled = true
      call('cancel_op', { instanceId: `export:${instanceId}` }).catch(() => {})
    }
    let notOptional: readonly string[] = []
    const stopListening = on('export://progress', ({ instance_id, done_bytes, total_bytes, not_optional }) => {
      if (instance_id !== instanceId) return
      notOptional = not_optional
      if (total_bytes > 0) onRun({ percent: Math.floor((done_bytes / total_bytes) * 100), cancel })
    })
    clearError()
    onRun({ percent: null, cancel })
    try {
      const path = await write()
      pushToast(t('instanceSettings.export.exportedToast', { path }), 'success')
      if (notOptional.length > 0) {
        const mods = notOptional.slice(0, 5).join(', ') + (notOptional.length > 5 ? ', …' : '')
        pushToast(t('instanceSettings.export.notOptionalToast', { mods }))
      }
      call('reveal_path', { path }).catch(() => {})
    } catch (error) {
      if (!cancelled) showError(error)
    } finally {
      stopListening()
      onRun(null)
    }
  }
}
