import { Archive, ArchiveRestore, FolderOpen } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import { call, errorText } from '../../native/transport'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { EmptyState, LoadState } from '../../ui/states'
import type { WorldAct } from './useWorldActions'

interface Props {
  instanceId: string
  act: WorldAct
  onClose: () => void
}

/** The backups of all worlds, each ready to become one again. */
export function WorldBackupsDialog({ instanceId, act, onClose }: Props) {
  const t = useTranslate()
  const backups = useNative(`world-backups:${instanceId}`, () => call('list_world_backups', { instanceId }))
  const openFolder = () => call('open_dir', { instanceId, sub: 'backups' }).catch(error => showError(errorText(error)))
  return (
    <Dialog
      title={t('worlds.backupsTitle')}
      icon={<Archive />}
      width={520}
      height="min(460px, 80vh)"
      className="flex flex-col py-2"
      onClose={onClose}
      footer={
        <Button icon={<FolderOpen />} onClick={openFolder}>
          {t('worlds.openBackupsFolder')}
        </Button>
      }
    >
      <LoadState of={backups} empty={<EmptyState icon={<Archive />} title={t('worlds.noBackups')} />}>
        {items => (
          <ul className="px-5">
            <li className="pb-2 text-xs text-muted">{t('worlds.howToRestore')}</li>
            {items.map(({ filename, modified, size_bytes }) => (
              <li key={filename} className="cv-auto flex items-center gap-3 border-b border-edge py-2.5 last:border-0 [contain-intrinsic-height:auto_57px]">
                <span className="mr-auto min-w-0">
                  <span className="selectable block truncate font-medium text-fg">{filename}</span>
                  <span className="text-xs text-muted tabular-nums">
                    {new Date(modified).toLocaleString()} · {formatBytes(size_bytes)}
                  </span>
                </span>
                <Button size="sm" icon={<ArchiveRestore />} onClick={() => void act.restore(filename).then(done => done && onClose())}>
                  {t('worlds.restore')}
                </Button>
              </li>
            ))}
          </ul>
        )}
      </LoadState>
    </Dialog>
  )
}
