import { FileDown } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { call } from '../../native/transport'
import { pushToast, removeToast, upsertProgressToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Checkbox } from '../../ui/Checkbox'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { columns, type Column } from './exportColumns'
import { formats, type FormatId } from './exportFormats'
import { exportRows } from './exportRows'

const labels = {
  version: 'exportContent.colVersion',
  filename: 'exportContent.colFilename',
  author: 'exportContent.colAuthor',
  url: 'exportContent.colUrl',
} as const satisfies Record<Column, string>

interface Props {
  instanceId: string
  /** The list's heading. */
  title: string
  mods: readonly InstalledMod[]
  onClose: () => void
}

/** Writes what is installed into a document to share. */
export function ExportContentDialog({ instanceId, title, mods, onClose }: Props) {
  const t = useTranslate()
  const [formatId, setFormat] = useState<FormatId>('html')
  const [shown, setShown] = useState<readonly Column[]>(columns)
  const [embedding, setEmbedding] = useState(false)
  const [busy, setBusy] = useState(false)
  const format = formats.find(({ id }) => id === formatId)!
  const embed = embedding && format.canEmbed

  const save = async () => {
    const toast = `export-fetch:${instanceId}`
    const onProgress = (done: number, total: number) => {
      const text = done === 0 ? t('exportContent.fetching') : t('exportContent.fetchingCount', { done, total })
      upsertProgressToast(toast, text, Math.floor((done / total) * 100))
    }
    setBusy(true)
    try {
      const rows = await exportRows(instanceId, mods, { shown, embed, onProgress }).finally(() => removeToast(toast))
      const contents = format.write({ title, rows, shown, embed })
      const path = await call('write_export_file', { name: `${title} content`, ext: format.extension, contents })
      pushToast(t('exportContent.savedToast'), 'success')
      call('reveal_path', { path }).catch(() => {})
      return true
    } catch (error) {
      showError(error)
      return false
    } finally {
      setBusy(false)
    }
  }
  return (
    <Dialog
      title={t('exportContent.title')}
      icon={<FileDown />}
      width={480}
      className="flex flex-col gap-5 p-5"
      onClose={onClose}
      onDismiss={close => !busy && close()}
      footer={close => (
        <>
          <Button disabled={busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button variant="primary" disabled={mods.length === 0} busy={busy} onClick={async () => (await save()) && close()}>
            {t('exportContent.export')}
          </Button>
        </>
      )}
    >
      <FormField label={t('exportContent.format')}>
        <SegmentedControl value={formatId} onChange={setFormat} options={formats} />
      </FormField>
      <FormField label={t('exportContent.include')}>
        <div className="grid grid-cols-2 gap-x-4">
          {columns.map(column => (
            <Checkbox
              key={column}
              label={t(labels[column])}
              checked={shown.includes(column)}
              onChange={on => setShown(columns.filter(one => (one === column ? on : shown.includes(one))))}
            />
          ))}
        </div>
      </FormField>
      {format.canEmbed && (
        <Checkbox label={t('exportContent.embed')} description={t('exportContent.embedHint')} checked={embedding} onChange={setEmbedding} />
      )}
      <p className="text-xs text-muted">{t('exportContent.countHint', { count: mods.length })}</p>
    </Dialog>
  )
}
