import { ExternalLink, ImageOff, Star, Trash2, X } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { fileSrc, formatBytes } from '../../native/files'
import type { Screenshot } from '../../native/records'
import { call } from '../../native/transport'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button, IconButton, Spinner } from '../../ui/Button'
import { CopyAnythingButton } from '../../ui/CopyButton'
import { Lightbox } from '../../ui/Lightbox'
import { copyImage } from './copyImage'
import { formatDate } from './ScreenshotTile'
import { useThumbnail } from './thumbnails'
import type { ScreenshotActions } from './useScreenshotActions'

interface Props {
  screenshots: readonly Screenshot[]
  shown: Screenshot
  actions: ScreenshotActions
  onShow: (screenshot: Screenshot) => void
  onClose: () => void
}

export function ScreenshotViewer({ screenshots, shown, actions, onShow, onClose }: Props) {
  const t = useTranslate()
  const at = screenshots.indexOf(shown)
  const step = (by: 1 | -1) => onShow(screenshots.at((at + by) % screenshots.length)!)
  const open = () => call('open_file', { path: shown.path }).catch(() => showError(t('screenshots.openFailed')))
  return (
    <Lightbox
      label={shown.name}
      onStep={screenshots.length > 1 ? step : undefined}
      onClose={onClose}
      header={
        <>
          <div className="mr-auto min-w-0">
            <p className="selectable truncate font-medium">{shown.name}</p>
            <p className="truncate text-xs text-muted tabular-nums">
              {formatDate(shown.modified)} · {formatBytes(shown.size)} · {at + 1}/{screenshots.length}
            </p>
          </div>
          <Button icon={<Star fill={shown.starred ? 'currentColor' : 'none'} />} onClick={() => actions.star(shown)}>
            {t(shown.starred ? 'screenshots.starred' : 'ui.star')}
          </Button>
          <CopyImageButton key={shown.path} path={shown.path} />
          <Button icon={<ExternalLink />} title={t('screenshots.openTitle')} onClick={open}>
            {t('screenshots.open')}
          </Button>
          <Button variant="danger" icon={<Trash2 />} onClick={() => actions.remove(shown)}>
            {t('common.delete')}
          </Button>
          <IconButton icon={<X />} title={t('common.close')} onClick={onClose} />
        </>
      }
    >
      <Picture key={shown.path} screenshot={shown} />
    </Lightbox>
  )
}

function Picture({ screenshot }: { screenshot: Screenshot }) {
  const t = useTranslate()
  const thumbnail = useThumbnail(screenshot.path, true)
  if (thumbnail === 'waiting') return <Spinner className="size-6" />
  if (thumbnail === 'failed')
    return (
      <p className="flex flex-col items-center gap-3 text-muted">
        <ImageOff className="size-9" />
        {t('screenshots.loadFailed')}
      </p>
    )
  return <img src={thumbnail.source} alt={screenshot.name} className="fade-in max-h-full max-w-full rounded-card object-contain" />
}

function CopyImageButton({ path }: { path: string }) {
  const t = useTranslate()
  const copy = async () => {
    try {
      await copyImage(fileSrc(path))
      pushToast(t('screenshots.copiedToast'), 'success')
      return true
    } catch {
      showError(t('screenshots.copyFailed'))
      return false
    }
  }
  return <CopyAnythingButton copy={copy} />
}
