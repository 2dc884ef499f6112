import { ScrollText } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { Dialog } from '../../ui/Dialog'

export interface LogViewerProps {
  instanceId: string
  /** Follows the log while the game writes it. */
  live: boolean
  uploading: boolean
  onUpload: () => void
  onClose: () => void
}

export function LogViewer({ instanceId, live, onClose }: LogViewerProps) {
  const t = useTranslate()
  const log = useNative(`log:${instanceId}`, () => call('read_log', { instanceId }))
  return (
    <Dialog
      title={t(live ? 'logViewer.liveLogs' : 'logViewer.lastSessionLog')}
      icon={<ScrollText />}
      width={1000}
      height="100%"
      onClose={onClose}
    >
      <pre className="selectable font-mono text-xs whitespace-pre-wrap log-default">{log.value || t('logViewer.noLog')}</pre>
    </Dialog>
  )
}
