import { Blocks, FolderOpen, PackageOpen, Play, Plus, SearchX } from 'lucide-react'
import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { fillInfos, modKey, useInstalledMods } from '../../state/installedMods'
import { sayError } from '../../state/say'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { View } from '../../ui/layout'
import { useSelection } from '../../ui/selection'
import { EmptyState, LoadState } from '../../ui/states'
import { TabPanel } from '../../ui/Tabs'
import { VirtualList } from '../../ui/VirtualItems'
import { Warning } from '../../ui/Warning'
import { ChosenMods } from './ChosenMods'
import { filterMods, noFilters, type Filters } from './content'
import { ContentDialogs, type OpenDialog } from './ContentDialogs'
import { ContentFilters } from './ContentFilters'
import { ContentHeader } from './ContentHeader'
import { ContentRow, rowHeight } from './ContentRow'
import { DuplicateWarning } from './DuplicateWarning'
import { useContentActions } from './useContentActions'
import { VersionsPanel } from './VersionsPanel'

export interface ContentViewProps {
  instance: Instance
  /** Work on the pack is under way. */
  busy: boolean
  onSetLocked: (locked: boolean) => Promise<unknown>
  /** Missing while nobody can play. */
  onPlay: (() => void) | undefined
}

interface Props extends ContentViewProps {
  filters: Filters
  onFilter: (filters: Filters) => void
}

const nothing: readonly InstalledMod[] = []

export function InstanceContent({ instance, busy, onSetLocked, onPlay, filters, onFilter }: Props) {
  const { id: instanceId, pack, share, modpack_locked } = instance
  const t = useTranslate()
  const list = useInstalledMods(instanceId)
  const mods = list.value ?? nothing
  const { reload } = list
  const named = useInfos(instanceId, list.value, list.loading)

  const act = useContentActions(instanceId, reload)
  const shown = useMemo(() => filterMods(mods, filters), [mods, filters])
  const selection = useSelection(useMemo(() => shown.map(modKey), [shown]))
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const [versionsOf, setVersionsOf] = useState<string | null>(null)
  const packIs = share ? 'shared' : modpack_locked ? 'locked' : 'unlocked'
  // A pack that came as a file has no source to follow, but content all the same.
  const hasPack = pack.kind !== 'none' || mods.some(mod => mod.managed)

  const { setEnabled, remove } = act
  const draw = useCallback(
    (mod: InstalledMod) => {
      const open = versionsOf === modKey(mod)
      return (
        <>
          <ContentRow
            {...{ mod, packIs, open }}
            onVersions={() => setVersionsOf(open ? null : modKey(mod))}
            onRemove={remove}
            onSwitch={setEnabled}
            onUnlock={() => setDialog({ what: 'unlock' })}
          />
          {open && (
            <VersionsPanel
              {...{ instanceId, mod }}
              onChanged={() => {
                setVersionsOf(now => (now === modKey(mod) ? null : now))
                void reload()
              }}
            />
          )}
        </>
      )
    },
    [instanceId, packIs, versionsOf, remove, setEnabled, reload],
  )
  const setLocked = async (locked: boolean) => {
    await onSetLocked(locked).catch(showError)
    await reload() // locking brings the pack's files back
  }
  const openFolder = () => void call('open_dir', { instanceId, sub: 'mods' }).catch(showError)
  const add = (
    <Button variant={mods.length > 0 ? 'normal' : 'primary'} icon={<Plus />} onClick={() => setDialog({ what: 'add', project: null })}>
      {t('mods.addContent')}
    </Button>
  )
  return (
    <View
      title={t('mods.title')}
      subtitle={<Subtitle count={list.value?.filter(mod => !mod.missing).length} packIs={hasPack ? packIs : null} />}
      body="column"
      actions={
        <ContentHeader
          packIs={hasPack || share ? packIs : null}
          {...{ mods, busy }}
          updating={act.updating}
          loading={list.loading}
          onLock={() => void setLocked(true)}
          onOpen={what => setDialog(what === 'add' ? { what, project: null } : { what })}
          onOpenFolder={openFolder}
          onReload={() => void reload()}
        />
      }
    >
      {list.error !== undefined && list.value && (
        <div className="px-7 pb-3">
          <Warning>{sayError(list.error)}</Warning>
        </div>
      )}
      {mods.length > 0 && <ContentFilters mods={mods} filters={filters} onChange={onFilter} />}
      <TabPanel id="content" tab={filters.category} className="flex min-h-0 flex-1 flex-col">
        <LoadState
          of={{ ...list, value: list.value && shown }}
          empty={
            mods.length > 0 ? (
              <EmptyState icon={<SearchX />} title={t('mods.emptySearch')}>
                <Button onClick={() => onFilter(noFilters)}>{t('mods.clearFilters')}</Button>
                {add}
              </EmptyState>
            ) : (
              <EmptyState
                icon={pack.kind === 'none' ? <Blocks /> : <PackageOpen />}
                title={t(pack.kind === 'none' ? 'mods.emptyTitle' : 'mods.emptyInstall')}
                text={pack.kind === 'none' && t('mods.emptyText')}
              >
                {pack.kind !== 'none' && onPlay && (
                  <Button variant="primary" icon={<Play />} onClick={onPlay}>
                    {t('sidebar.play')}
                  </Button>
                )}
                {pack.kind === 'none' && add}
                <Button icon={<FolderOpen />} title={t('mods.openFolderTitle')} onClick={openFolder}>
                  {t('mods.folder')}
                </Button>
              </EmptyState>
            )
          }
        >
          {items => (
            <VirtualList
              label={t('mods.title')}
              items={items}
              itemKey={modKey}
              rowHeight={rowHeight}
              selection={selection}
              onOpen={mod => (mod.project_id ? setDialog({ what: 'add', project: mod }) : selection.toggle(modKey(mod)))}
            >
              {draw}
            </VirtualList>
          )}
        </LoadState>
      </TabPanel>
      {named && <DuplicateWarning instanceId={instanceId} mods={mods} />}
      <ChosenMods
        selection={selection}
        chosen={shown.filter(mod => selection.chosen.has(modKey(mod)))}
        packIsOpen={packIs === 'unlocked'}
        act={act}
        onUpdate={chosen => setDialog({ what: 'update', mods: chosen })}
      />
      <ContentDialogs
        {...{ instance, mods, filters, dialog, reload }}
        onOpen={setDialog}
        onUpdate={updates => void act.update(updates)}
        onUnlock={() => void setLocked(false)}
      />
    </View>
  )
}

function Subtitle({ count, packIs }: { count: number | undefined; packIs: 'locked' | 'shared' | 'unlocked' | null }) {
  const t = useTranslate()
  if (count === undefined) return t('common.loading')
  const installed = t('mods.installed', { count })
  if (packIs === 'locked' && count > 0) return `${installed} · ${t('mods.lockedNote')}`
  return packIs === 'unlocked' ? `${installed} ${t('mods.unlocked')}` : installed
}

/** Asks for names and pictures once the list is there, for as long as it shows. Answers whether all have come. */
function useInfos(instanceId: string, mods: readonly InstalledMod[] | undefined, loading: boolean) {
  const ready = mods !== undefined && !loading
  const [done, setDone] = useState(false)
  const fill = useEffectEvent((stop: AbortSignal) => fillInfos(instanceId, mods!, stop))
  useEffect(() => {
    if (!ready) return
    const stop = new AbortController()
    void fill(stop.signal).then(() => !stop.signal.aborted && setDone(true))
    return () => stop.abort()
  }, [ready, instanceId])
  return done
}
