import { Archive, FolderOpen } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { EmptyState, LoadState } from '../../ui/states'

/** The backups of all worlds, as files. */
export function WorldBackupsDialog({ instanceId, onClose }: { instanceId: string; onClose: () => void }) {
  const t = useTranslate()
  const backups = useNative(`world-backups:${instanceId}`, () => call('list_world_backups', { instanceId }))
  const open = (sub: string) => call('open_dir', { instanceId, sub }).catch(showError)
  return (
    <Dialog
      title={t('worlds.backupsTitle')}
      icon={<Archive />}
      width={520}
      height="min(460px, 80vh)"
      className="flex flex-col py-2"
      onClose={onClose}
      footer={
        <>
          <Button icon={<FolderOpen />} onClick={() => open('saves')}>
            {t('worlds.openSavesFolder')}
          </Button>
          <Button icon={<FolderOpen />} onClick={() => open('backups')}>
            {t('worlds.openBackupsFolder')}
          </Button>
        </>
      }
    >
      <LoadState of={backups} empty={<EmptyState icon={<Archive />} title={t('worlds.noBackups')} />}>
        {items => (
          <ul className="px-5">
            <li className="pb-2 text-xs text-muted">{t('worlds.howToRestore')}</li>
            {items.map(({ filename, modified, size_bytes }) => (
              <li key={filename} className="cv-auto border-b border-edge py-2.5 last:border-0 [contain-intrinsic-height:auto_57px]">
                <p className="selectable truncate font-medium text-fg">{filename}</p>
                <p className="text-xs text-muted tabular-nums">
                  {new Date(modified).toLocaleString()} · {formatBytes(size_bytes)}
                </p>
              </li>
            ))}
          </ul>
        )}
      </LoadState>
    </Dialog>
  )
}
