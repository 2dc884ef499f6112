import { LogIn, Pencil } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { Button, Spinner } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { Dialog } from '../../ui/Dialog'
import { formatMotd } from './motd'
import { ServerIcon } from './ServerPicture'

interface Props {
  server: ServerEntry
  status: ServerStatus | null
  waiting: boolean
  canPlay: boolean
  onEdit: () => void
  onJoin: () => void
  onClose: () => void
}

export function ServerDetailsDialog({ server, status, waiting, canPlay, onEdit, onJoin, onClose }: Props) {
  const t = useTranslate()
  const facts = status && [
    [t('servers.statStatus'), status.online ? t('servers.onlinePing', { ms: status.ping_ms }) : t('servers.statusOffline')],
    ...(status.online ? [[t('servers.statPlayers'), `${status.players_online} / ${status.players_max}`]] : []),
    ...(status.version ? [[t('servers.statVersion'), status.version]] : []),
  ]
  return (
    <Dialog
      title={server.name}
      width={500}
      onClose={onClose}
      footer={close => (
        <>
          {!server.featured && (
            <Button icon={<Pencil />} onClick={onEdit} className="mr-auto">
              {t('common.edit')}
            </Button>
          )}
          <Button
            variant="primary"
            icon={<LogIn />}
            title={t('servers.joinTitle')}
            disabled={!canPlay}
            onClick={() => {
              onJoin()
              close()
            }}
          >
            {t('servers.joinServer')}
          </Button>
        </>
      )}
    >
      <div className="flex items-center gap-4">
        <ServerIcon server={server} status={status} size={64} />
        <div className="min-w-0">
          <p className="flex items-center gap-2 text-lg font-semibold text-fg">
            <span className="truncate">{server.name}</span>
            {server.featured && <Badge tone="accent">{t('servers.featured')}</Badge>}
          </p>
          <p className="selectable truncate font-mono text-xs text-muted">{server.ip}</p>
        </div>
      </div>
      <p className="mt-5 mb-1.5 text-xs text-muted">{t('servers.motd')}</p>
      <p className="theme-dark selectable min-h-12 rounded-control border border-edge bg-ink-950 px-3 py-2.5 whitespace-pre-wrap wrap-anywhere text-fg">
        {status?.online ? (
          status.motd ? formatMotd(status.motd) : '-'
        ) : waiting ? (
          <span className="flex items-center gap-2 text-muted">
            <Spinner className="size-3.5" />
            {t('servers.pinging')}
          </span>
        ) : (
          <span className="text-muted">{t('servers.offline')}</span>
        )}
      </p>
      {facts && (
        <dl className="mt-4 grid auto-cols-fr grid-flow-col gap-2">
          {facts.map(([name, value]) => (
            <div key={name} className="min-w-0 rounded-control border border-edge bg-ink-800 px-3 py-2">
              <dt className="text-2xs text-muted">{name}</dt>
              <dd title={value} className="truncate text-sm font-medium text-fg tabular-nums">
                {value}
              </dd>
            </div>
          ))}
        </dl>
      )}
    </Dialog>
  )
}
