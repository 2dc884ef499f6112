import { Check, ExternalLink } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { LogUpload } from '../../native/records'
import { openExternal } from '../../state/openExternal'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { CopyButton } from '../../ui/CopyButton'

export function LogUploadDialog({ upload, onClose }: { upload: LogUpload; onClose: () => void }) {
  const t = useTranslate()
  return (
    <Dialog
      title={t('logUpload.title')}
      width={420}
      onClose={onClose}
      footer={
        <>
          <CopyButton text={() => upload.url} />
          <Button
            variant="primary"
            icon={<ExternalLink />}
            onClick={() => openExternal(upload.url)}
          >
            {t('screenshots.open')}
          </Button>
        </>
      }
    >
      <div className="flex flex-col items-center text-center">
        <span className="grid size-12 place-items-center rounded-full bg-patina-500/15 text-patina-400">
          <Check strokeWidth={2.5} />
        </span>
        <p className="mt-3 text-base font-semibold text-fg">{t('logUpload.success')}</p>
        <p className="text-muted">{t('logUpload.shareHint')}</p>
        {upload.shortened && <p className="mt-2 text-soft">{t('logUpload.shortened')}</p>}
        <p className="selectable mt-4 w-full truncate rounded-control border border-edge bg-ink-950/40 px-3 py-2 font-mono text-xs text-fg">
          {upload.url}
        </p>
      </div>
    </Dialog>
  )
}
