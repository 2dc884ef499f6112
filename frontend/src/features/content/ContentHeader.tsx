import { FileDown, FolderOpen, Lock, LockOpen, Plus, RefreshCw, RotateCw, Share2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { isUpdatable } from './content'

interface Props {
  mods: readonly InstalledMod[]
  /** null: there is no pack. */
  packIs: 'locked' | 'shared' | 'unlocked' | null
  /** Work on the pack is under way. */
  busy: boolean
  updating: boolean
  loading: boolean
  onLock: () => void
  onOpen: (what: 'unlock' | 'update' | 'add' | 'export') => void
  onOpenFolder: () => void
  onReload: () => void
}

export function ContentHeader(props: Props) {
  const { mods, packIs, busy, updating, loading, onLock, onOpen, onOpenFolder, onReload } = props
  const t = useTranslate()
  return (
    <>
      {packIs === 'shared' && (
        <Badge tone="accent" title={t('mods.sharedPackHint')}>
          <Share2 />
          {t('mods.sharedPack')}
        </Badge>
      )}
      {packIs === 'locked' && (
        <Button icon={<Lock />} title={t('mods.unlockTitle')} disabled={busy} onClick={() => onOpen('unlock')}>
          {t('mods.locked')}
        </Button>
      )}
      {packIs === 'unlocked' && (
        <Button icon={<LockOpen />} title={t('mods.lockedTitle')} disabled={busy} onClick={onLock}>
          {t('mods.unlockedBtn')}
        </Button>
      )}
      <Button
        icon={<RefreshCw />}
        title={t('mods.updateAllTitle')}
        busy={updating}
        disabled={!mods.some(isUpdatable)}
        onClick={() => onOpen('update')}
      >
        {t('mods.updateAll')}
      </Button>
      <Button variant={mods.length > 0 ? 'primary' : 'normal'} icon={<Plus />} onClick={() => onOpen('add')}>
        {t('mods.addContent')}
      </Button>
      <span className="flex">
        <IconButton icon={<FileDown />} title={t('exportContent.title')} disabled={mods.length === 0} onClick={() => onOpen('export')} />
        <IconButton icon={<FolderOpen />} title={t('mods.openFolderTitle')} onClick={onOpenFolder} />
        <IconButton icon={<RotateCw className={loading ? 'animate-spin' : ''} />} title={t('common.refresh')} onClick={onReload} />
      </span>
    </>
  )
}
