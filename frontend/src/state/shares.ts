import { failureOf } from '../native/errors'
import type { Instance } from '../native/records'
import type { GitHost } from '../native/links'
import { call } from '../native/transport'
import { reloadExportConfigs } from './exports'
import { findInstance, flushInstance, refreshInstances } from './instances'
import { askAgain, useNative } from './useNative'

function shareKey(instance: Instance | undefined) {
  const share = instance?.share
  return share && !share.incomplete ? `${instance!.id}:${share.created_at}:${share.last_published}` : null
}

function pendingKey(instance: Instance | undefined) {
  const key = instance?.unconfirmed_share ? `${instance.id}:unconfirmed` : shareKey(instance)
  return key && `share-pending:${key}`
}

/** Whether a shared instance differs from what its friends get. */
export const usePendingChanges = (instance: Instance | undefined) =>
  useNative(pendingKey(instance), async () => {
    const { id: instanceId, share, unconfirmed_share: unconfirmed } = instance!
    const isPending = await call('share_pending_changes', { instanceId })
    if (unconfirmed) await refreshInstances() // the host was asked what it has published
    return isPending && !share!.incomplete
  })

/** Looks again, wherever that shows. */
export function checkPendingChanges(instanceId: string) {
  const key = pendingKey(findInstance(instanceId))
  if (key) void askAgain(key)
}

/** What friends open to install a shared instance. */
export function useShareLink(instance: Instance) {
  const key = shareKey(instance)
  return useNative(key && `share-link:${key}`, () => call('share_link', { instanceId: instance.id }))
}

/** Forgets the repository of an instance, and the setup with which it was published. */
export async function disconnectShare(instanceId: string) {
  await flushInstance(instanceId)
  await call('disconnect_share', { instanceId })
  await Promise.all([refreshInstances(), reloadExportConfigs(instanceId)])
}

const accountKey = (provider: GitHost) => `git-account:${provider}`

/** Disconnects a host: its token is forgotten. */
export async function forgetGitToken(provider: GitHost) {
  await call('forge_disconnect', { provider })
  await askAgain(accountKey(provider))
}

/**
 * Whether there is a token for the host, and whether it outlasts the launcher. With `unlock`, who has left the keyring
 * locked is asked again.
 */
export const useGitAccount = (provider: GitHost, unlock = false) =>
  useNative(accountKey(provider), async () => ({
    connected: await call('forge_token_present', { provider, unlock }),
    remembered: await call('forge_remembered', { provider }),
  }))

/** Whether a failure means that the host no longer takes the token. */
export const isTokenRefused = (error: unknown) => failureOf(error).code === 'unauthorized'
