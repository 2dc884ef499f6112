import { Archive, Copy, Download, Package, Play } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import type { WorldInfo } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import type { WorldAct } from './useWorldActions'
import { difficultyKey, formatLastPlayed, modeKey } from './world'
import type { WorldActions } from './WorldCard'
import { useWorldIcon, WorldBand } from './WorldPicture'

interface Props {
  instanceId: string
  world: WorldInfo
  canPlay: boolean
  actions: WorldActions
  act: WorldAct
  onClose: () => void
}

export function WorldDetailsDialog({ instanceId, world, canPlay, actions, act, onClose }: Props) {
  const t = useTranslate()
  const icon = useWorldIcon(instanceId, world)
  const facts = [
    [t('worlds.factGameMode'), t(modeKey(world.game_mode) ?? 'worlds.unknown')],
    [t('worlds.factDifficulty'), t(difficultyKey(world) ?? 'worlds.unknown')],
    [t('worlds.factVersion'), world.version_name ?? t('worlds.unknown')],
    [t('worlds.factSize'), formatBytes(world.size_bytes)],
    [t('worlds.factLastPlayed'), formatLastPlayed(t, world.last_played)],
    [t('worlds.factDatapacks'), world.datapack_count || t('worlds.none')],
  ]
  return (
    <Dialog
      title={world.name}
      width={560}
      onClose={onClose}
      className=""
      footer={close => (
        <>
          <Button icon={<Archive />} onClick={() => act.backUp(world)}>
            {t('worlds.backUp')}
          </Button>
          <Button icon={<Download />} onClick={() => act.exportZip(world)}>
            {t('worlds.export')}
          </Button>
          <Button icon={<Package />} onClick={() => actions.openDatapacks(world)} className="mr-auto">
            {t('worlds.datapacks')}
          </Button>
          <Button
            variant="primary"
            icon={<Play />}
            title={t('worlds.playTitle')}
            disabled={!canPlay}
            onClick={() => {
              actions.play(world)
              close()
            }}
          >
            {t('worlds.play')}
          </Button>
        </>
      )}
    >
      <WorldBand source={icon} size={96} className="h-36" />
      <div className="p-5">
        <dl className="grid grid-cols-3 gap-x-4 gap-y-3.5">
          {facts.map(([name, value]) => (
            <div key={name} className="min-w-0">
              <dt className="text-2xs text-muted">{name}</dt>
              <dd className="selectable truncate text-sm font-medium text-fg tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
        {world.seed_text && (
          <p className="mt-4 flex h-9 items-center gap-3 rounded-control border border-edge bg-ink-950 pr-1 pl-3">
            <span className="text-xs text-muted">{t('worlds.seed')}</span>
            <span className="selectable mr-auto truncate font-mono text-sm text-fg">{world.seed_text}</span>
            <IconButton icon={<Copy />} title={t('worlds.copySeed')} size="sm" onClick={() => void act.copySeed(world)} />
          </p>
        )}
        <p className="selectable mt-3 truncate font-mono text-2xs text-muted">{world.folder}</p>
      </div>
    </Dialog>
  )
}
