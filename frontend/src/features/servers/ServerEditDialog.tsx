import { Plus, Signal } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { call } from '../../native/transport'
import { closeDialog, openDialog } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { formatMotd } from './motd'
import { iconSource } from './server'

interface Props {
  /** null: a new one. */
  server: ServerEntry | null
  onSave: (server: ServerEntry) => void
  onClose: () => void
}

/** It belongs to the page, and so keeps what is typed when the view changes below it. */
export const openServerForm = (server: ServerEntry | null, onSave: (server: ServerEntry) => void) =>
  openDialog('server', <ServerEditDialog {...{ server, onSave }} onClose={() => closeDialog('server')} />)

const unreachable = { online: false, motd: '', version: null, players_online: 0, players_max: 0, favicon: null, ping_ms: 0 }

function ServerEditDialog({ server, onSave, onClose }: Props) {
  const t = useTranslate()
  const [name, setName] = useState(server?.name ?? '')
  const [address, setAddress] = useState(server?.ip ?? '')
  const [result, setResult] = useState<{ address: string; status: ServerStatus } | null>(null)
  const ip = address.trim()
  const test = async () => {
    if (!ip) return
    const status = await call('ping_server', { address: ip }).catch(() => ({ ...unreachable, error: 'Unreachable' }))
    setResult({ address, status })
  }
  const save = (close: () => void) => {
    if (!ip) return
    onSave({ starred: false, ...server, name: name.trim() || ip, ip, featured: false })
    close()
  }
  return (
    <Dialog
      title={t(server ? 'addServer.editServer' : 'servers.addServer')}
      icon={<Plus />}
      onClose={onClose}
      footer={close => (
        <>
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button variant="primary" disabled={!ip} onClick={() => save(close)}>
            {t(server ? 'common.save' : 'servers.addServer')}
          </Button>
        </>
      )}
    >
      <div className="flex flex-col gap-4">
        <FormField label={t('addServer.serverName')}>
          <input
            autoFocus
            value={name}
            onChange={event => setName(event.target.value)}
            placeholder={t('addServer.namePlaceholder')}
            aria-label={t('addServer.serverName')}
            spellCheck={false}
            className="field w-full"
          />
        </FormField>
        <FormField label={t('addServer.address')}>
          <div className="flex gap-2">
            <input
              value={address}
              onChange={event => setAddress(event.target.value)}
              onKeyDown={event => event.key === 'Enter' && void test()}
              placeholder="play.example.org"
              aria-label={t('addServer.address')}
              spellCheck={false}
              className="field min-w-0 flex-1 font-mono"
            />
            <Button icon={<Signal />} disabled={!ip} onClick={test}>
              {t('addServer.test')}
            </Button>
          </div>
        </FormField>
        {result?.address === address && <TestResult status={result.status} />}
      </div>
    </Dialog>
  )
}

function TestResult({ status }: { status: ServerStatus }) {
  const t = useTranslate()
  const { online, favicon, motd, players_online, players_max, ping_ms } = status
  if (!online)
    return (
      <p role="status" className="reveal-down rounded-control border border-danger/30 bg-danger/8 px-3 py-2.5 text-danger">
        {t('addServer.unreachable')}
      </p>
    )
  return (
    <div role="status" className="reveal-down theme-dark flex items-center gap-3 rounded-control border border-edge bg-ink-950 px-3 py-2.5 text-fg">
      {favicon && <img src={iconSource(favicon)} alt="" className="size-10 shrink-0 rounded-md [image-rendering:pixelated]" />}
      <div className="min-w-0">
        <p className="text-xs font-medium text-patina-400 tabular-nums">
          {t('addServer.onlineStatus', { online: players_online, max: players_max, ms: ping_ms })}
        </p>
        <p className="line-clamp-2 text-xs whitespace-pre-line">{motd ? formatMotd(motd) : t('addServer.noMotd')}</p>
      </div>
    </div>
  )
}
