import { Server, WifiOff } from 'lucide-react'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { Spinner } from '../../ui/Button'
import { iconSource, signal } from './server'

interface Props {
  server: Pick<ServerEntry, 'icon'>
  status: ServerStatus | null
  size: number
}

/** The icon that the server sends, else the one that the game has stored, with a dot that tells whether it is online. */
export function ServerIcon({ server, status, size }: Props) {
  const icon = status?.favicon ?? server.icon
  const shape = { width: size, height: size }
  const dot = !status ? 'bg-ink-600' : status.online ? 'bg-patina-400' : 'bg-danger'
  return (
    <span className="relative shrink-0" style={shape}>
      {icon ? (
        <img src={iconSource(icon)} alt="" style={shape} className="rounded-control [image-rendering:pixelated]" />
      ) : (
        <span style={shape} className="grid place-items-center rounded-control border border-edge bg-ink-800 text-muted">
          <Server size={size * 0.42} strokeWidth={1.7} />
        </span>
      )}
      <span className={`absolute -right-0.5 -bottom-0.5 size-3 rounded-full border-2 border-ink-900 ${dot}`} />
    </span>
  )
}

const barColors = ['', 'bg-danger', 'bg-warn', 'bg-patina-400', 'bg-patina-400']

export function StatusBars({ status, waiting }: { status: ServerStatus | null; waiting: boolean }) {
  if (waiting && !status) return <Spinner className="size-3.5 text-muted" />
  if (!status?.online) return <WifiOff className="size-3.5 text-muted" />
  const lit = signal(status.ping_ms)
  return (
    <span title={`${status.ping_ms} ms`} className="flex items-end gap-0.5">
      {[3, 6, 9, 12].map((height, bar) => (
        <span key={height} style={{ height }} className={`w-[3px] rounded-[1px] ${bar < lit ? barColors[lit] : 'bg-fg/15'}`} />
      ))}
    </span>
  )
}
