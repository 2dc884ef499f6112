import { CircleCheck, RefreshCw } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ContentUpdate, InstalledMod, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { SourceBadge } from '../../parts/browse/ProjectCard'
import { loaderLabel } from '../../parts/version-picker/loaders'
import { displayName, projectKey, reasonsOf } from '../../state/installedMods'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { useSelection } from '../../ui/selection'
import { EmptyState, LoadState } from '../../ui/states'
import { VirtualList } from '../../ui/VirtualItems'
import { Warning } from '../../ui/Warning'

interface Props {
  instance: Instance
  mods: readonly InstalledMod[]
  onUpdate: (updates: ContentUpdate[]) => void
  onClose: () => void
}

interface Row {
  mod: InstalledMod
  update: ContentUpdate
}

const keyOf = ({ update }: Row) => update.key
const none: ContentUpdate[] = []

/** Shows which of the player's mods have a newer version, and asks which to update: at first all. */
export function UpdateModsDialog({ instance, mods, onUpdate, onClose }: Props) {
  const t = useTranslate()
  const updates = useNative(`content-updates:${instance.id}`, () => call('content_updates', { instanceId: instance.id }))
  const found = updates.loading ? none : (updates.value?.updates ?? none) // what was found earlier may be installed by now
  const rows = useMemo(() => {
    const byKey = new Map(mods.map(mod => [projectKey(mod), mod]))
    return found.flatMap(update => {
      const mod = byKey.get(update.key)
      return mod ? { mod, update } : []
    })
  }, [mods, found])
  const keys = useMemo(() => rows.map(keyOf), [rows])
  const selection = useSelection(keys)
  const chooseAll = useEffectEvent(selection.all)
  useEffect(() => chooseAll(), [found])
  const { size } = selection.chosen
  const { failed = [], unavailable = [] } = (!updates.loading && updates.value) || {}
  const problems = [
    failed.length > 0 && `${t('mods.notChecked', { count: failed.length })}\n${reasonsOf(failed)}`,
    unavailable.length > 0 &&
      t('mods.unavailable', {
        count: unavailable.length,
        game: `${loaderLabel(instance.loader)} ${instance.minecraft_version}`,
        names: unavailable.join(', '),
      }),
  ].filter(problem => problem !== false)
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
          {rows.length > 0 && (
            <>
              <Button variant="quiet" onClick={selection.all}>
                {t('mods.selectAll')}
              </Button>
              <Button variant="quiet" onClick={selection.clear} className="mr-auto">
                {t('mods.none')}
              </Button>
            </>
          )}
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button
            variant="primary"
            disabled={size === 0}
            onClick={() => {
              onUpdate(found.filter(({ key }) => selection.chosen.has(key)))
              close()
            }}
          >
            {t('mods.updateN', { n: size || '' }).trim()}
          </Button>
        </>
      )}
    >
      <p className="px-5 py-4 text-soft">{t('mods.updatePickDesc')}</p>
      {problems.map(problem => (
        <div key={problem} className="px-5 pb-3">
          <Warning>
            <span className="selectable max-h-24 overflow-y-auto wrap-anywhere whitespace-pre-line">{problem}</span>
          </Warning>
        </div>
      ))}
      <LoadState
        of={{ ...updates, value: updates.loading ? undefined : updates.value && rows }}
        empty={problems.length === 0 && <EmptyState icon={<CircleCheck />} title={t('mods.upToDate')} />}
      >
        {items => (
          <VirtualList
            label={t('mods.updateModsTitle')}
            items={items}
            itemKey={keyOf}
            rowHeight={36}
            selection={selection}
            className="menu-scroll overflow-y-auto px-3 pb-3"
          >
            {drawRow}
          </VirtualList>
        )}
      </LoadState>
    </Dialog>
  )
}

const drawRow = ({ mod, update }: Row) => (
  <div className="flex h-9 items-center gap-2 pr-1">
    <span className="truncate text-fg">{displayName(mod)}</span>
    <span className="mr-auto max-w-1/2 shrink-0 truncate font-mono text-2xs text-muted">
      {mod.version && mod.version !== update.version ? `${mod.version} → ${update.version}` : update.version}
    </span>
    <SourceBadge source={mod.source} />
  </div>
)
