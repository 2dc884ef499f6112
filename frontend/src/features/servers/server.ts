import type { ServerEntry, ServerStatus } from '../../native/records'

/** Names a row, also in the native side's stars. */
export const serverKey = ({ name, ip }: Pick<ServerEntry, 'name' | 'ip'>) => `${name}\u0001${ip}`

export interface Filters {
  text: string
  online: boolean
  starred: boolean
}
export const noFilters: Filters = { text: '', online: false, starred: false }

export function visible(servers: readonly ServerEntry[], { text, online, starred }: Filters, statusOf: (server: ServerEntry) => ServerStatus | null) {
  const wanted = text.trim().toLowerCase()
  return servers
    .filter(server => !starred || server.starred)
    .filter(server => !online || statusOf(server)?.online)
    .filter(({ name, ip }) => name.toLowerCase().includes(wanted) || ip.toLowerCase().includes(wanted))
}

/** The list with a server in its neighbour's place, where `group` are those it stands among; null when there is none. */
export function moved(servers: readonly ServerEntry[], group: readonly ServerEntry[], server: ServerEntry, by: 1 | -1) {
  const other = group[group.indexOf(server) + by]
  if (!other || other.featured || server.featured) return null
  return servers.map(one => (one === server ? other : one === other ? server : one))
}

/** Servers' icons are PNGs, whatever a list of servers from elsewhere says. */
export const iconSource = (icon: string) => `data:image/png;base64,${icon.slice(icon.indexOf(',') + 1)}`

/** How many of the four bars are lit. */
export function signal(ping: number) {
  if (ping < 80) return 4
  if (ping < 200) return 3
  return ping < 500 ? 2 : 1
}
