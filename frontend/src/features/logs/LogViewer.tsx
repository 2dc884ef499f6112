import { FolderOpen, ScrollText, Upload } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { copyText, logPasteName } from '../../native/links'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { SearchField } from '../../ui/SearchField'
import { EmptyState } from '../../ui/states'
import { CopyAnythingButton } from '../../ui/CopyButton'
import { tellsOldJava } from './log'
import { LogLines } from './LogLines'
import { useLog, useSearch } from './useLog'

export interface LogViewerProps {
  instanceId: string
  instanceName: string
  /** Follows the log while the game writes it. */
  live: boolean
  /** How the game ended, where that was no ordinary end. */
  exitCode?: number | undefined
  uploading: boolean
  onUpload: () => void
  onClose: () => void
}

export function LogViewer({ instanceId, instanceName, live, exitCode, uploading, onUpload, onClose }: LogViewerProps) {
  const t = useTranslate()
  const [typed, setTyped] = useState('')
  const query = typed.trim()
  const log = useLog(instanceId, live)
  const search = useSearch(log, query)

  const lines = query ? search.found : (log?.lines ?? [])
  const last = log && (!query || search.matches(log.partial)) ? log.partial : ''
  const count = lines.length + (last ? 1 : 0)

  const empty = (title: string) => <EmptyState icon={<ScrollText />} title={title} />
  return (
    <Dialog
      title={
        <>
          {t(live ? 'logViewer.liveLogs' : 'logViewer.lastSessionLog')}
          <span className="ml-2.5 max-lg:hidden text-sm font-normal text-muted">{instanceName}</span>
        </>
      }
      icon={<ScrollText />}
      width={1400}
      covers
      height="100%"
      className="flex flex-col bg-ink-950/35"
      onClose={onClose}
      tools={
        <>
          {live && (
            <span className="mr-1 flex items-center gap-1.5 rounded-full bg-patina-500/12 px-2 py-0.5 text-2xs font-medium text-patina-400">
              <span className="size-1.5 animate-pulse rounded-full bg-current" />
              {t('logViewer.liveBadge')}
            </span>
          )}
          <SearchField
            value={typed}
            onChange={setTyped}
            placeholder={t('logViewer.searchPlaceholder')}
            note={query && t('logViewer.matches', { count })}
          />
          <Button
            icon={<FolderOpen />}
            title={t('logViewer.openFolder')}
            onClick={() => void call('open_dir', { instanceId, sub: 'logs' }).catch(showError)}
          >
            {t('mods.folder')}
          </Button>
          <CopyAnythingButton copy={() => call('read_log', { instanceId }).then(copyText, () => false)} />
          <Button
            icon={<Upload />}
            busy={uploading}
            onClick={onUpload}
            className="replaces" // a log may come by itself, under a click that is on its way
          >
            {t('logViewer.uploadPaste', { host: logPasteName })}
          </Button>
        </>
      }
    >
      {exitCode !== undefined && !live && (
        <p role="status" className="shrink-0 border-b border-danger/35 bg-danger/10 px-5 py-2 text-sm text-danger">
          {t('logViewer.crashed', { code: exitCode })}
          {log && tellsOldJava(log) && <span className="block">{t('logViewer.oldJava')}</span>}
        </p>
      )}
      {!log ? (
        <p className="p-5 text-muted">{t('common.loading')}</p>
      ) : count > 0 ? (
        <LogLines key={query} lines={lines} last={last} follow={!query} />
      ) : !query ? (
        empty(t('logViewer.noLog'))
      ) : (
        search.ended && empty(t('logViewer.noMatch', { query: typed }))
      )}
    </Dialog>
  )
}
