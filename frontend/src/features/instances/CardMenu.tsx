import { FileArchive, FolderOpen, FolderPlus, Pencil, Play, Settings, Share2, SquareMousePointer, Star, Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, InstanceFolder } from '../../native/records'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { InstanceIcon } from '../../ui/instancePictures'
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../../ui/Menu'
import type { Anchor } from '../../ui/popup'
import type { CardActions } from './InstanceCard'

interface Props {
  instance: Instance
  anchor: Anchor
  folders: InstanceFolder[]
  running: boolean
  /** Whether its files are in use: by its game, or by something that changes them. */
  inUse: boolean
  actions: CardActions
  onPlay: () => void
  /** Makes a folder and answers its id. */
  onNewFolder: () => string
  onDelete: () => void
  onClose: () => void
}

export function CardMenu(props: Props) {
  const { instance, anchor, folders, running, inUse, actions, onPlay, onNewFolder, onDelete, onClose } = props
  const { id, name, icon, featured, pinned, modpack_locked, share } = instance
  const t = useTranslate()
  const folder = folders.find(one => one.id === instance.folder_id)
  const close = (act: () => void) => () => {
    onClose()
    act()
  }
  const moveTo = (folder_id: string | null) => actions.save(id, { folder_id })
  return (
    <Menu anchor={anchor} align={anchor.left === anchor.right ? 'left' : 'right'} onClose={onClose}>
      <header className="flex items-center gap-2.5 px-2 pt-1.5 pb-2">
        <InstanceIcon value={icon} seed={id} size={28} />
        <span className="truncate font-semibold text-fg">{name}</span>
      </header>
      <MenuItem icon={<Play />} disabled={running} onClick={close(onPlay)}>
        {t(running ? 'instances.running' : 'instances.play')}
      </MenuItem>
      <MenuItem icon={<SquareMousePointer />} onClick={close(() => actions.open(id))}>
        {t('instances.select')}
      </MenuItem>
      <MenuItem icon={<Settings />} onClick={close(() => actions.openSettings(id))}>
        {t('instances.settings')}
      </MenuItem>
      {!featured && (
        <MenuItem icon={<Pencil />} onClick={close(() => actions.rename(id))}>
          {t('instances.rename')}
        </MenuItem>
      )}
      <MenuItem
        icon={<FolderOpen />}
        onClick={close(() => void call('open_dir', { instanceId: id, sub: null }).catch(showError))}
      >
        {t('instances.openFolder')}
      </MenuItem>
      {!featured && !modpack_locked && (
        <MenuItem icon={<Share2 />} onClick={close(() => actions.share(id))}>
          {t(share ? 'share.cardManage' : 'share.cardShareCta')}
        </MenuItem>
      )}
      <MenuItem icon={<FileArchive />} onClick={close(() => actions.export(id))}>
        {t('instances.export')}
      </MenuItem>
      {!featured && (
        <>
          <MenuItem icon={<Star />} onClick={close(() => actions.save(id, { pinned: !pinned }))}>
            {t(pinned ? 'instances.unpin' : 'instances.pin')}
          </MenuItem>
          <MenuHeading>{t('instances.moveToFolder')}</MenuHeading>
          <MenuItem checked={!folder} onClick={close(() => moveTo(null))}>
            {t('instances.noFolder')}
          </MenuItem>
          {folders.map(one => (
            <MenuItem
              key={one.id}
              icon={<span className="mx-1 size-2 shrink-0 rounded-full" style={{ background: one.color ?? '#9b9b9b' }} />}
              checked={one === folder}
              onClick={close(() => moveTo(one.id))}
            >
              {one.name}
            </MenuItem>
          ))}
          <MenuItem icon={<FolderPlus />} onClick={close(() => moveTo(onNewFolder()))}>
            {t('instances.newFolderMenu')}
          </MenuItem>
          <MenuDivider />
          <MenuItem icon={<Trash2 />} danger disabled={inUse} onClick={close(onDelete)}>
            {t('instances.delete')}
          </MenuItem>
        </>
      )}
    </Menu>
  )
}
