import type { ServerEntry } from '../../native/records'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { changeKnown } from '../../state/useNative'
import { serverKey } from './server'

export const listKeyOf = (instanceId: string) => `servers:${instanceId}`

/** What can be done with an instance's servers. The list shows it at once. */
export function useServerActions(
  instanceId: string,
  servers: readonly ServerEntry[],
  reload: () => Promise<void>,
  onRemoved: (address: string) => void,
) {
  const listKey = listKeyOf(instanceId)
  const toggleStar = (server: ServerEntry) => call('toggle_star', { instanceId, kind: 'servers', key: serverKey(server) })
  const save = (changed: ServerEntry[]) => {
    changeKnown(listKey, () => changed)
    const own = changed.filter(server => !server.featured)
    call('save_servers', { instanceId, servers: own, known: [...servers] }).catch(error => {
      showError(error)
      void reload()
    })
  }
  return {
    save,
    /** Adds a server, or puts it in place of `former`. */
    put(server: ServerEntry, former: ServerEntry | null) {
      if (!former) return save([...servers, server])
      save(servers.map(one => (serverKey(one) === serverKey(former) ? server : one)))
      // A star belongs to name and address.
      if (server.starred && serverKey(server) !== serverKey(former)) Promise.all([toggleStar(former), toggleStar(server)]).catch(reload)
    },
    remove(server: ServerEntry) {
      save(servers.filter(one => serverKey(one) !== serverKey(server)))
      onRemoved(server.ip)
    },
    star(server: ServerEntry) {
      const key = serverKey(server)
      changeKnown<ServerEntry[]>(listKey, all => all.map(one => (serverKey(one) === key ? { ...one, starred: !one.starred } : one)))
      toggleStar(server).catch(reload)
    },
  }
}
