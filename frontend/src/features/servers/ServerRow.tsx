import { ChevronDown, ChevronUp, LogIn, Pencil, Trash2, Users } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { Button, IconButton, StarButton } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { formatMotd } from './motd'
import { ServerIcon, StatusBars } from './ServerPicture'

interface Props {
  server: ServerEntry
  status: ServerStatus | null
  waiting: boolean
  canPlay: boolean
  /** null: it cannot go further that way. */
  onMove: { up: (() => void) | null; down: (() => void) | null }
  onOpen: () => void
  onJoin: () => void
  onStar: () => void
  onEdit: () => void
  onRemove: () => void
}

export function ServerRow(props: Props) {
  const { server, status, waiting, canPlay, onMove, onOpen, onJoin, onStar, onEdit, onRemove } = props
  const t = useTranslate()
  return (
    <li className="group relative flex h-19 items-center gap-3.5 rounded-card border border-edge bg-ink-850 pr-3 pl-3.5 transition-colors hover:bg-ink-800">
      <button
        type="button"
        title={t('servers.viewServer', { name: server.name })}
        aria-label={t('servers.viewServer', { name: server.name })}
        onClick={onOpen}
        className="absolute inset-0 rounded-card"
      />
      <ServerIcon server={server} status={status} size={48} />
      <div className="pointer-events-none mr-auto min-w-0">
        <p className="flex items-center gap-2">
          <span className="truncate text-base font-semibold text-fg">{server.name}</span>
          {server.featured && <Badge tone="accent">{t('servers.featured')}</Badge>}
          <StatusBars status={status} waiting={waiting} />
          {status?.online && (
            <span className="flex shrink-0 items-center gap-1 text-2xs text-muted tabular-nums">
              <Users className="size-3" />
              {status.players_online}/{status.players_max}
            </span>
          )}
        </p>
        <p className="truncate font-mono text-2xs text-muted">{server.ip}</p>
        <p className="truncate text-xs text-soft [.theme-light_&]:brightness-45">
          {status?.online ? formatMotd((status.motd || status.version || '').split('\n')[0]!) : t(waiting ? 'servers.pinging' : 'servers.offline')}
        </p>
      </div>
      <div className="relative flex shrink-0 items-center gap-0.5">
        {!server.featured && (
          <span className="flex opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
            {onMove.up && <IconButton icon={<ChevronUp />} title={t('servers.moveUp')} size="sm" onClick={onMove.up} />}
            {onMove.down && <IconButton icon={<ChevronDown />} title={t('servers.moveDown')} size="sm" onClick={onMove.down} />}
            <IconButton icon={<Pencil />} title={t('common.edit')} size="sm" onClick={onEdit} />
            <IconButton icon={<Trash2 />} title={t('common.remove')} size="sm" danger onClick={onRemove} />
          </span>
        )}
        {!server.featured && <StarButton starred={server.starred} onClick={onStar} />}
        <Button icon={<LogIn />} title={t('servers.joinTitle')} disabled={!canPlay} onClick={onJoin} className="ml-2">
          {t('servers.join')}
        </Button>
      </div>
    </li>
  )
}
