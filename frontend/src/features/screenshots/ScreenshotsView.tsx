import { Camera, FolderOpen, RefreshCw, Star } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Screenshot } from '../../native/records'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button, IconButton } from '../../ui/Button'
import { View } from '../../ui/layout'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { EmptyState, LoadState } from '../../ui/states'
import { useOpen } from '../../ui/useOpen'
import { VirtualGrid } from '../../ui/VirtualItems'
import { ScreenshotTile } from './ScreenshotTile'
import { ScreenshotViewer } from './ScreenshotViewer'
import { listKey, useScreenshotActions } from './useScreenshotActions'

export interface ScreenshotsViewProps {
  instanceId: string
  /** Whether there is an account and the game does not run. */
  canPlay: boolean
  /** The instances whose game runs: each may take pictures. */
  running: ReadonlySet<string>
  onPlay: () => void
}

const pathOf = (screenshot: Screenshot) => screenshot.path
const tileHeight = (width: number) => (width * 9) / 16

export function ScreenshotsView({ instanceId, canPlay, running, onPlay }: ScreenshotsViewProps) {
  const t = useTranslate()
  const list = useNative(listKey, () => call('list_screenshots'), running)
  const { reload } = list
  const [scope, setScope] = useState<'this' | 'all'>('this')
  const [starredOnly, setStarredOnly] = useState(false)
  const shown = useMemo(
    () =>
      list.value
        ?.filter(one => (scope === 'all' || one.instance === instanceId) && (!starredOnly || one.starred))
        .sort((a, b) => Number(b.starred) - Number(a.starred) || b.modified - a.modified),
    [list.value, scope, starredOnly, instanceId],
  )
  const find = (path: string | null) => shown?.find(one => one.path === path)
  const [openPath, setOpenPath] = useOpen<string>(path => find(path) !== undefined)
  const opened = find(openPath)

  const actions = useScreenshotActions(reload, useCallback(() => setOpenPath(null), [setOpenPath]))
  const draw = useCallback((one: Screenshot) => <ScreenshotTile screenshot={one} actions={actions} />, [actions])
  return (
    <View
      title={t('screenshots.title')}
      subtitle={shown ? t('screenshots.captured', { count: shown.length }) : t('common.loading')}
      body="column"
      actions={
        <>
          <SegmentedControl
            value={scope}
            onChange={setScope}
            options={[
              { id: 'this', label: t('screenshots.thisInstance') },
              { id: 'all', label: t('screenshots.all') },
            ]}
          />
          <IconButton
            icon={<Star fill={starredOnly ? 'currentColor' : 'none'} />}
            title={t('screenshots.showStarred')}
            pressed={starredOnly}
            onClick={() => setStarredOnly(!starredOnly)}
          />
          <Button
            icon={<FolderOpen />}
            title={t('screenshots.openFolder')}
            onClick={() => call('open_dir', { instanceId, sub: 'screenshots' }).catch(showError)}
          >
            {t('mods.folder')}
          </Button>
          <IconButton
            icon={<RefreshCw className={list.loading ? 'animate-spin' : ''} />}
            title={t('common.refresh')}
            onClick={() => void reload()}
          />
        </>
      }
    >
      <LoadState
        of={{ ...list, value: shown }}
        empty={
          starredOnly ? (
            <EmptyState icon={<Star />} title={t('screenshots.emptyStarred')} />
          ) : (
            <EmptyState icon={<Camera />} title={t('screenshots.empty')}>
              <Button variant="primary" disabled={!canPlay} onClick={onPlay}>
                {t('worlds.startGame')}
              </Button>
            </EmptyState>
          )
        }
      >
        {items => (
          <VirtualGrid
            label={t('screenshots.title')}
            items={items}
            itemKey={pathOf}
            minWidth={250}
            cardHeight={tileHeight}
            onOpen={one => setOpenPath(one.path)}
          >
            {draw}
          </VirtualGrid>
        )}
      </LoadState>
      {opened && (
        <ScreenshotViewer
          screenshots={shown!}
          shown={opened}
          actions={actions}
          onShow={one => setOpenPath(one.path)}
          onClose={() => setOpenPath(null)}
        />
      )}
    </View>
  )
}
