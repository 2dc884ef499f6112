import { useTranslate } from '../../i18n/TranslationScope'
import { copyText, openExternal } from '../../native/links'
import type { LogUpload } from '../../native/records'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'

export function LogUploadDialog({ upload, onClose }: { upload: LogUpload; onClose: () => void }) {
  const t = useTranslate()
  return (
    <Dialog
      title={t('logUpload.title')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={() => copyText(upload.url)}>{t('screenshots.copy')}</Button>
          <Button variant="primary" onClick={() => void openExternal(upload.url).catch(() => {})}>
            {t('screenshots.open')}
          </Button>
        </>
      }
    >
      <p className="selectable truncate font-mono text-xs">{upload.url}</p>
    </Dialog>
  )
}
