import { Archive, Download, FolderOpen, Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { WorldInfo } from '../../native/records'
import { ConfirmDialog } from '../../ui/Dialog'
import { Menu, MenuDivider, MenuItem } from '../../ui/Menu'
import type { Anchor } from '../../ui/popup'
import type { WorldAct } from './useWorldActions'

interface Props {
  world: WorldInfo
  anchor: Anchor
  act: WorldAct
  onDelete: (world: WorldInfo) => void
  onClose: () => void
}

export function WorldMenu({ world, anchor, act, onDelete, onClose }: Props) {
  const t = useTranslate()
  const then = (action: (world: WorldInfo) => unknown) => () => {
    onClose()
    void action(world)
  }
  return (
    <Menu anchor={anchor} onClose={onClose} align="right">
      <MenuItem icon={<Archive />} onClick={then(act.backUp)}>
        {t('worlds.backUpNow')}
      </MenuItem>
      <MenuItem icon={<Download />} onClick={then(act.exportZip)}>
        {t('worlds.downloadZip')}
      </MenuItem>
      <MenuItem icon={<FolderOpen />} onClick={then(act.openFolder)}>
        {t('worlds.openFolder')}
      </MenuItem>
      <MenuDivider />
      <MenuItem icon={<Trash2 />} danger onClick={then(onDelete)}>
        {t('worlds.deleteWorld')}
      </MenuItem>
    </Menu>
  )
}

export function DeleteWorldDialog({ world, onConfirm, onClose }: { world: WorldInfo; onConfirm: () => void; onClose: () => void }) {
  const t = useTranslate()
  return (
    <ConfirmDialog title={t('worlds.deleteTitle')} confirm={t('common.delete')} danger onConfirm={onConfirm} onClose={onClose}>
      {t('worlds.deleteBody', { name: world.name })}
    </ConfirmDialog>
  )
}
