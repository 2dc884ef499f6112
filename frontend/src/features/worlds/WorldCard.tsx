import { Ellipsis, Package, Play, Skull, Sprout } from 'lucide-react'
import { memo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import type { WorldInfo } from '../../native/records'
import { Button, IconButton, StarButton } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { OnPicture } from '../../ui/OnPicture'
import type { Anchor } from '../../ui/popup'
import { difficultyKey, formatLastPlayed, isDamaged, modeKey } from './world'
import { useWorldIcon, WorldBand } from './WorldPicture'

export interface WorldActions {
  play: (world: WorldInfo) => void
  star: (world: WorldInfo) => void
  copySeed: (world: WorldInfo) => unknown
  openDatapacks: (world: WorldInfo) => void
  openMenu: (world: WorldInfo, anchor: Anchor) => void
}

interface Props {
  instanceId: string
  world: WorldInfo
  canPlay: boolean
  actions: WorldActions
}

export const cardHeight = () => 226

export const WorldCard = memo(function WorldCard({ instanceId, world, canPlay, actions }: Props) {
  const t = useTranslate()
  const icon = useWorldIcon(instanceId, world)
  const mode = modeKey(world.game_mode)
  const difficulty = difficultyKey(world)
  return (
    <div className="flex h-full flex-col" onContextMenu={event => event.preventDefault()}>
      <WorldBand source={icon} size={64} className="h-23 shrink-0" />
      {world.hardcore && (
        <span className="absolute top-2 left-2 flex h-5 items-center gap-1 rounded-full bg-black/65 px-2 text-2xs font-medium text-[#f97b7b]">
          <Skull className="size-3" />
          {t('worlds.hardcore')}
        </span>
      )}
      <OnPicture always={world.starred} className="right-1.5">
        <StarButton starred={world.starred} onClick={() => actions.star(world)} />
      </OnPicture>
      <div className="flex min-h-0 flex-1 flex-col px-3.5 pt-2.5 pb-3">
        <h3 title={world.name} className="truncate text-base font-semibold text-fg">
          {world.name}
        </h3>
        <p className="mt-1 flex h-5 min-w-0 items-center gap-1 overflow-hidden">
          {isDamaged(world) && <span className="truncate text-2xs text-warn">{t('worlds.damaged')}</span>}
          {world.game_mode >= 0 && <Badge>{mode ? t(mode) : '?'}</Badge>}
          {difficulty && !world.hardcore && <Badge>{t(difficulty)}</Badge>}
          {world.version_name && <span className="truncate text-2xs text-muted">· {world.version_name}</span>}
        </p>
        <p className="mt-1 flex h-5 items-center gap-2 text-2xs text-muted tabular-nums">
          <span className="mr-auto shrink-0">
            {!isDamaged(world) && `${formatLastPlayed(t, world.last_played)} · `}
            {formatBytes(world.size_bytes)}
          </span>
          {world.seed_text && (
            <button
              type="button"
              title={t('worlds.copySeed')}
              onClick={() => actions.copySeed(world)}
              className="flex h-full min-w-0 items-center gap-1 rounded-[5px] px-1 font-mono hover:bg-fg/8 hover:text-fg"
            >
              <Sprout className="size-3 shrink-0" />
              <span className="truncate">{world.seed_text}</span>
            </button>
          )}
        </p>
        <div className="mt-auto flex items-center gap-1.5">
          <Button size="sm" icon={<Play />} title={t('worlds.playTitle')} disabled={!canPlay} onClick={() => actions.play(world)} className="flex-1">
            {t('worlds.play')}
          </Button>
          <Button size="sm" variant="quiet" icon={<Package />} title={t('worlds.datapacks')} onClick={() => actions.openDatapacks(world)}>
            {world.datapack_count}
          </Button>
          <IconButton
            icon={<Ellipsis />}
            title={t('worlds.more')}
            size="sm"
            onClick={event => actions.openMenu(world, event.currentTarget.getBoundingClientRect())}
          />
        </div>
      </div>
    </div>
  )
})
