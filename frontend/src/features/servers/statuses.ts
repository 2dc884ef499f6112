import { useEffect } from 'react'
import { create } from 'zustand'
import type { ServerEntry, ServerStatus } from '../../native/records'
import { runPool } from '../../native/runPool'
import { call } from '../../native/transport'

interface Answer {
  /** The last one; it stays while a newer one is on its way. */
  status: ServerStatus | null
  waiting: boolean
}
const unknown: Answer = { status: null, waiting: false }

/** How each address answered, for as long as the page lives. */
const useAnswers = create<Record<string, Answer>>(() => ({}))
const put = (address: string, fields: Partial<Answer>) =>
  useAnswers.setState(all => ({ [address]: { ...(all[address] ?? unknown), ...fields } }))

/** Dead servers take their time, and the native side has other things to do as well. */
const atOnce = 12
let run = 0

/** Asks all servers how they are. What is still to be asked for an earlier list is dropped. */
export async function pingServers(servers: readonly ServerEntry[]) {
  const mine = ++run
  const addresses = [...new Set(servers.map(server => server.ip))]
  addresses.forEach(address => put(address, { waiting: true }))
  await runPool(addresses, atOnce, async address => {
    if (mine !== run) return
    const status = await call('ping_server', { address }).catch(() => undefined)
    if (mine === run) put(address, { waiting: false, ...(status && { status }) })
  })
}

/** Pings the servers whenever the list is a new one. */
export function useStatuses(servers: readonly ServerEntry[] | undefined) {
  const answers = useAnswers()
  const addresses = servers?.map(server => server.ip).sort().join('\n')
  useEffect(() => {
    if (servers) void pingServers(servers)
    // eslint-disable-next-line react-hooks/exhaustive-deps -- stars and names change nothing
  }, [addresses])
  return (server: ServerEntry) => answers[server.ip] ?? unknown
}
