import { Archive, Globe, Play, RefreshCw, SearchX, Star } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { QuickPlay, WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { Button, IconButton } from '../../ui/Button'
import { Chip } from '../../ui/Chip'
import { View } from '../../ui/layout'
import type { Anchor } from '../../ui/popup'
import { SearchField } from '../../ui/SearchField'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { EmptyState, LoadState } from '../../ui/states'
import { useOpen } from '../../ui/useOpen'
import { VirtualGrid } from '../../ui/VirtualItems'
import { DatapacksDialog } from './DatapacksDialog'
import { useWorldActions } from './useWorldActions'
import { arrange, modes, noFilters } from './world'
import { WorldBackupsDialog } from './WorldBackupsDialog'
import { cardHeight, WorldCard, type WorldActions } from './WorldCard'
import { WorldDetailsDialog } from './WorldDetailsDialog'
import { DeleteWorldDialog, WorldMenu } from './WorldMenu'

export interface WorldsViewProps {
  instanceId: string
  /** Whether there is an account and the game does not run. */
  canPlay: boolean
  /** Starts the game, with null in its menu. */
  onQuickPlay: (target: QuickPlay | null) => void
  onRemoved: (folder: string) => void
}

const worldKey = (world: WorldInfo) => world.folder

type Open = { what: 'details' | 'datapacks' | 'delete'; folder: string } | { what: 'backups' }

export function WorldsView({ instanceId, canPlay, onQuickPlay, onRemoved }: WorldsViewProps) {
  const t = useTranslate()
  const worlds = useNative(`worlds:${instanceId}`, () => call('list_worlds', { instanceId }), canPlay)
  const find = (folder: string) => worlds.value?.find(world => world.folder === folder)
  const [filters, setFilters] = useState(noFilters)
  const [open, setOpen] = useOpen<Open>(open => open.what === 'backups' || find(open.folder) !== undefined)
  const [menu, setMenu] = useState<{ world: WorldInfo; anchor: Anchor } | null>(null)
  const act = useWorldActions(instanceId, worlds.reload, onRemoved)
  const shown = useMemo(() => worlds.value && arrange(worlds.value, filters), [worlds.value, filters])
  const close = () => setOpen(null)

  const actions = useMemo<WorldActions>(
    () => ({
      play: ({ folder }) => onQuickPlay({ kind: 'world', folder }),
      star: act.star,
      copySeed: act.copySeed,
      openDatapacks: ({ folder }) => setOpen({ what: 'datapacks', folder }),
      openMenu: (world, anchor) => setMenu({ world, anchor }),
    }),
    [act, onQuickPlay, setOpen],
  )
  const draw = useCallback(
    (world: WorldInfo) => <WorldCard {...{ instanceId, world, canPlay, actions }} />,
    [instanceId, canPlay, actions],
  )
  const opened = open && open.what !== 'backups' ? find(open.folder) : undefined
  const count = worlds.value?.length ?? 0
  return (
    <View
      title={t('worlds.title')}
      subtitle={worlds.value ? t(count === 1 ? 'worlds.countOne' : 'worlds.count', { count }) : t('common.loading')}
      body="column"
      actions={
        <>
          <Button icon={<Archive />} onClick={() => setOpen({ what: 'backups' })}>
            {t('worlds.backups')}
          </Button>
          <IconButton
            icon={<RefreshCw className={worlds.loading ? 'animate-spin' : ''} />}
            title={t('common.refresh')}
            onClick={() => void worlds.reload()}
          />
        </>
      }
    >
      {count > 0 && (
        <div className="flex flex-wrap items-center gap-2 px-7 pb-4">
          <SearchField
            value={filters.text}
            onChange={text => setFilters({ ...filters, text })}
            placeholder={t('worlds.searchPlaceholder')}
            className="w-56"
          />
          <SegmentedControl
            value={filters.mode}
            onChange={mode => setFilters({ ...filters, mode })}
            size="sm"
            options={[{ id: 'all', label: t('worlds.all') }, ...modes.map((mode, id) => ({ id: String(id), label: t(`worlds.mode.${mode}`) }))]}
          />
          {worlds.value?.some(world => world.starred) && (
            <Chip chosen={filters.starred} onClick={() => setFilters({ ...filters, starred: !filters.starred })}>
              <Star className="mr-1 inline size-3 -translate-y-px" />
              {t('worlds.starred')}
            </Chip>
          )}
        </div>
      )}
      <LoadState
        of={{ ...worlds, value: shown }}
        empty={
          count === 0 ? (
            <EmptyState icon={<Globe />} title={t('worlds.emptyNone')}>
              <Button variant="primary" icon={<Play />} disabled={!canPlay} onClick={() => onQuickPlay(null)}>
                {t('worlds.startGame')}
              </Button>
            </EmptyState>
          ) : (
            <EmptyState icon={<SearchX />} title={t('worlds.emptyFilter')}>
              <Button onClick={() => setFilters(noFilters)}>{t('worlds.clearFilters')}</Button>
            </EmptyState>
          )
        }
      >
        {items => (
          <VirtualGrid
            label={t('worlds.title')}
            items={items}
            itemKey={worldKey}
            minWidth={240}
            cardHeight={cardHeight}
            onOpen={({ folder }) => setOpen({ what: 'details', folder })}
          >
            {draw}
          </VirtualGrid>
        )}
      </LoadState>

      {menu && <WorldMenu {...menu} act={act} onDelete={({ folder }) => setOpen({ what: 'delete', folder })} onClose={() => setMenu(null)} />}
      {open?.what === 'backups' && <WorldBackupsDialog instanceId={instanceId} onClose={close} />}
      {opened && open?.what === 'details' && (
        <WorldDetailsDialog {...{ instanceId, canPlay, actions, act }} world={opened} onClose={close} />
      )}
      {opened && open?.what === 'datapacks' && (
        <DatapacksDialog
          instanceId={instanceId}
          world={opened}
          onClose={() => {
            close()
            void worlds.reload()
          }}
        />
      )}
      {opened && open?.what === 'delete' && <DeleteWorldDialog world={opened} onConfirm={() => void act.remove(opened)} onClose={close} />}
    </View>
  )
}
