import { Plus, RefreshCw, SearchX, Server, Star } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { QuickPlay, ServerEntry } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { Button, IconButton } from '../../ui/Button'
import { Chip } from '../../ui/Chip'
import { ConfirmDialog } from '../../ui/Dialog'
import { View } from '../../ui/layout'
import { SearchField } from '../../ui/SearchField'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { EmptyState, LoadState } from '../../ui/states'
import { useOpen } from '../../ui/useOpen'
import { moved, noFilters, serverKey, visible } from './server'
import { ServerDetailsDialog } from './ServerDetailsDialog'
import { openServerForm } from './ServerEditDialog'
import { ServerRow } from './ServerRow'
import { pingServers, useStatuses } from './statuses'
import { listKeyOf, useServerActions } from './useServerActions'

export interface ServersViewProps {
  instanceId: string
  /** Whether there is an account and the game does not run. */
  canPlay: boolean
  onQuickPlay: (target: QuickPlay) => void
  onRemoved: (address: string) => void
}

export function ServersView({ instanceId, canPlay, onQuickPlay, onRemoved }: ServersViewProps) {
  const t = useTranslate()
  const list = useNative(listKeyOf(instanceId), () => call('list_servers', { instanceId }), canPlay)
  const answerOf = useStatuses(list.value)
  const [filters, setFilters] = useState(noFilters)
  const [removing, setRemoving] = useState<ServerEntry | null>(null)
  const servers = list.value ?? []
  const find = (key: string | null) => servers.find(server => serverKey(server) === key)
  const [openKey, setOpenKey] = useOpen<string>(key => find(key) !== undefined)
  const act = useServerActions(instanceId, onRemoved)
  const edit = (server: ServerEntry | null) => openServerForm(server, entered => act.put(entered, server))
  const shown = list.value && visible(servers, filters, server => answerOf(server).status)
  const opened = find(openKey)

  const join = ({ ip }: ServerEntry) => onQuickPlay({ kind: 'server', ip })

  const rows = (group: ServerEntry[]) => {
    const move = (server: ServerEntry, by: 1 | -1) => {
      const order = filters.text.trim() || filters.online ? null : moved(servers, group, server, by)
      return order && (() => act.save(now => moved(now, group, server, by) ?? now))
    }
    return (
      <ul className="flex flex-col gap-2">
        {group.map((server, index) => (
          <ServerRow
            key={`${serverKey(server)}:${index}`}
            server={server}
            {...answerOf(server)}
            canPlay={canPlay}
            onMove={{ up: move(server, -1), down: move(server, 1) }}
            onOpen={() => setOpenKey(serverKey(server))}
            onJoin={() => join(server)}
            onStar={() => void act.star(server)}
            onEdit={() => edit(server)}
            onRemove={() => setRemoving(server)}
          />
        ))}
      </ul>
    )
  }
  const addButton = (
    <Button variant="primary" icon={<Plus />} onClick={() => edit(null)}>
      {t('servers.addServer')}
    </Button>
  )
  const count = servers.length
  return (
    <View
      title={t('servers.title')}
      subtitle={list.value ? t(count === 1 ? 'servers.countOne' : 'servers.count', { count }) : t('common.loading')}
      body="column"
      actions={
        <>
          <IconButton
            icon={<RefreshCw className={list.loading ? 'animate-spin' : ''} />}
            title={t('servers.refreshStatus')}
            onClick={() => void Promise.all([list.reload(), pingServers(servers)])}
          />
          {count > 0 && addButton}
        </>
      }
    >
      {count > 0 && (
        <div className="flex items-center gap-2 px-7 pb-4">
          <SearchField
            value={filters.text}
            onChange={text => setFilters({ ...filters, text })}
            placeholder={t('servers.searchPlaceholder')}
            className="w-56"
          />
          <SegmentedControl
            value={filters.online ? 'online' : 'all'}
            onChange={id => setFilters({ ...filters, online: id === 'online' })}
            size="sm"
            options={[
              { id: 'all', label: t('servers.all') },
              { id: 'online', label: t('servers.online') },
            ]}
          />
          {servers.some(server => server.starred) && (
            <Chip chosen={filters.starred} onClick={() => setFilters({ ...filters, starred: !filters.starred })}>
              <Star className="mr-1 inline size-3 -translate-y-px" />
              {t('servers.starred')}
            </Chip>
          )}
        </div>
      )}
      <LoadState
        of={{ ...list, value: shown }}
        empty={
          count === 0 ? (
            <EmptyState icon={<Server />} title={t('servers.emptyNone')}>
              {addButton}
            </EmptyState>
          ) : (
            <EmptyState icon={<SearchX />} title={t('servers.emptyFilter')}>
              <Button onClick={() => setFilters(noFilters)}>{t('servers.clearFilters')}</Button>
            </EmptyState>
          )
        }
      >
        {items => {
          const starred = items.filter(server => server.starred)
          const others = items.filter(server => !server.starred)
          return (
            <div data-scrolls className="view-scroll min-h-0 flex-1">
              {starred.length > 0 && others.length > 0 && (
                <GroupTitle>
                  <Star className="size-3 text-accent" fill="currentColor" />
                  {t('servers.starred')}
                </GroupTitle>
              )}
              {rows(starred)}
              {starred.length > 0 && others.length > 0 && <GroupTitle>{t('servers.allServers')}</GroupTitle>}
              {rows(others)}
            </div>
          )
        }}
      </LoadState>

      {opened && (
        <ServerDetailsDialog
          server={opened}
          {...answerOf(opened)}
          canPlay={canPlay}
          onEdit={() => {
            setOpenKey(null)
            edit(opened)
          }}
          onJoin={() => join(opened)}
          onClose={() => setOpenKey(null)}
        />
      )}
      {removing && (
        <ConfirmDialog
          title={t('servers.removeTitle')}
          confirm={t('common.remove')}
          danger
          onConfirm={() => act.remove(removing)}
          onClose={() => setRemoving(null)}
        >
          {t('servers.removeBody', { name: removing.name, address: removing.ip })}
        </ConfirmDialog>
      )}
    </View>
  )
}

const GroupTitle = ({ children }: { children: ReactNode }) => (
  <h2 className="flex items-center gap-1.5 pt-4 pb-2 text-xs font-medium text-muted first:pt-0">{children}</h2>
)
