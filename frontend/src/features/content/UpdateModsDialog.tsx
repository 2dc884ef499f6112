import { RefreshCw } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { SourceBadge } from '../../parts/browse/ProjectCard'
import { displayName, projectKey } from '../../state/installedMods'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { useSelection } from '../../ui/selection'
import { VirtualList } from '../../ui/VirtualItems'

interface Props {
  mods: readonly InstalledMod[]
  onUpdate: (keys: string[]) => void
  onClose: () => void
}

/** Asks which mods to update: at first all. */
export function UpdateModsDialog({ mods, onUpdate, onClose }: Props) {
  const t = useTranslate()
  const keys = useMemo(() => mods.map(projectKey), [mods])
  const selection = useSelection(keys, keys)
  const { size } = selection.chosen
  return (
    <Dialog
      title={t('mods.updateModsTitle')}
      icon={<RefreshCw />}
      width={520}
      height="min(620px, 80vh)"
      className="flex flex-col"
      onClose={onClose}
      footer={close => (
        <>
          <Button variant="quiet" onClick={selection.all}>
            {t('mods.selectAll')}
          </Button>
          <Button variant="quiet" onClick={selection.clear} className="mr-auto">
            {t('mods.none')}
          </Button>
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            disabled={size === 0}
            onClick={() => {
              onUpdate([...selection.chosen])
              close()
            }}
          >
            {t('mods.updateN', { n: size || '' }).trim()}
          </Button>
        </>
      )}
    >
      <p className="px-5 py-4 text-soft">{t('mods.updatePickDesc')}</p>
      <VirtualList
        label={t('mods.updateModsTitle')}
        items={mods}
        itemKey={projectKey}
        rowHeight={36}
        selection={selection}
        className="menu-scroll overflow-y-auto px-3 pb-3"
      >
        {drawMod}
      </VirtualList>
    </Dialog>
  )
}

const drawMod = (mod: InstalledMod) => (
  <div className="flex h-9 items-center gap-2 pr-1">
    <span className="truncate text-fg">{displayName(mod)}</span>
    <span className="mr-auto truncate font-mono text-2xs text-muted">{mod.version}</span>
    <SourceBadge source={mod.source} />
  </div>
)
