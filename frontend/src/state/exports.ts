import { useTranslate, type Translate } from '../i18n/TranslationScope'
import type { ExportConfig, ExportProgress } from '../native/records'
import { call, on } from '../native/transport'
import { pushToast } from './toasts'
import { clearError, showError } from './ui'
import { askAgain, changeKnown, useNative } from './useNative'

const configsKey = (instanceId: string) => `export-configs:${instanceId}`

/** The saved setups for packs of an instance. One may belong to its share. */
export const useExportConfigs = (instanceId: string) =>
  useNative(configsKey(instanceId), () => call('list_export_configs', { instanceId }))

export const reloadExportConfigs = (instanceId: string) => askAgain(configsKey(instanceId))

/** Its row is gone at once. */
export const deleteExportConfig = (instanceId: string, configId: string) =>
  changeKnown<ExportConfig[], null>(
    configsKey(instanceId),
    all => all.filter(({ id }) => id !== configId),
    () => call('delete_export_config', { instanceId, configId }),
  )

const someOf = (names: readonly string[]) => names.slice(0, 5).join(', ') + (names.length > 5 ? ', …' : '')

/** Names the chosen files that a pack could not take, as it has others of these names. */
export function tellLeftOut(t: Translate, files: readonly string[]) {
  if (files.length > 0) pushToast(t('instanceSettings.export.leftOutToast', { files: someOf(files) }))
}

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
    let last: ExportProgress | undefined
    const stopListening = on('export://progress', progress => {
      const { instance_id, done_bytes, total_bytes } = progress
      if (instance_id !== instanceId) return
      last = progress
      if (total_bytes > 0) onRun({ percent: Math.floor((done_bytes / total_bytes) * 100), cancel })
    })
    clearError()
    onRun({ percent: null, cancel })
    try {
      const path = await write()
      pushToast(t('instanceSettings.export.exportedToast', { path }), 'success')
      const { not_optional = [], left_out = [], in_doubt = [] } = last ?? {}
      if (not_optional.length > 0) pushToast(t('instanceSettings.export.notOptionalToast', { mods: someOf(not_optional) }))
      tellLeftOut(t, left_out)
      if (in_doubt.length > 0) pushToast(t('instanceSettings.export.inDoubtToast', { files: someOf(in_doubt) }))
      call('reveal_path', { path }).catch(() => {})
    } catch (error) {
      if (!cancelled) showError(error)
    } finally {
      stopListening()
      onRun(null)
    }
  }
}
