import { useMemo } from 'react'
import type { ServerEntry } from '../../native/records'
import { call } from '../../native/transport'
import { toggleStar } from '../../state/stars'
import { showError } from '../../state/ui'
import { askAgain, changeKnown, lastKnown } from '../../state/useNative'
import { serverKey } from './server'

export const listKeyOf = (instanceId: string) => `servers:${instanceId}`

/** What can be done with an instance's servers. The list shows it at once. */
function serverActions(instanceId: string, onRemoved: (address: string) => void) {
  const listKey = listKeyOf(instanceId)
  const star = (server: ServerEntry) => {
    const key = serverKey(server)
    return toggleStar(listKey, server, one => serverKey(one) === key, { instanceId, kind: 'servers', key })
  }
  /** Changes the list as it is by now, which may not be the one that the player began with. */
  const save = (edit: (servers: ServerEntry[]) => ServerEntry[]) => {
    const known = lastKnown<ServerEntry[]>(listKey) ?? []
    const changed = edit(known)
    const servers = changed.filter(server => !server.featured)
    changeKnown(listKey, () => changed, () => call('save_servers', { instanceId, servers, known })).catch(error => {
      showError(error)
      void askAgain(listKey)
    })
  }
  /** Puts others in the place of a server, or at the end when that is gone. */
  const replace = (server: ServerEntry | null, others: ServerEntry[]) =>
    save(servers => {
      const at = server ? servers.findIndex(one => serverKey(one) === serverKey(server)) : -1
      return at < 0 ? [...servers, ...others] : servers.toSpliced(at, 1, ...others)
    })
  return {
    save,
    star,
    /** Adds a server, or puts it in place of `former`. */
    put(server: ServerEntry, former: ServerEntry | null) {
      replace(former, [server])
      // A star belongs to name and address.
      if (former && server.starred && serverKey(server) !== serverKey(former))
        void Promise.all([star(former), star({ ...server, starred: false })])
    },
    remove(server: ServerEntry) {
      replace(server, [])
      onRemoved(server.ip)
    },
  }
}

export const useServerActions = (instanceId: string, onRemoved: (address: string) => void) =>
  useMemo(() => serverActions(instanceId, onRemoved), [instanceId, onRemoved])
