import type { QuickPlay } from '../native/records'
import { activeAccount, skinWorn, startMicrosoftLogin, useAccounts } from '../state/accounts'
import { forgetTarget, useInstances } from '../state/instances'
import { isInUse, useOperations } from '../state/operations'
import { later } from './later'
import { playInstance } from './packDialogs'

// The pages of what a player has made in the selected instance, and where they play.

const WorldsView = later(async () => (await import('../features/worlds/WorldsView')).WorldsView)
const ServersView = later(async () => (await import('../features/servers/ServersView')).ServersView)
const SkinsView = later(async () => (await import('../features/skins/SkinsView')).SkinsView)
const ScreenshotsView = later(async () => (await import('../features/screenshots/ScreenshotsView')).ScreenshotsView)

/** What the views of the selected instance's worlds, servers and screenshots have in common; null without an instance. */
function useSelectedInstance() {
  const { instances, selectedId } = useInstances()
  const operations = useOperations()
  const hasAccount = useAccounts(state => state.accounts.accounts.length > 0)
  const instance = instances.find(one => one.id === selectedId)
  if (!instance) return null
  const { id } = instance
  return {
    instanceId: id,
    canPlay: hasAccount && !isInUse(operations, id),
    onQuickPlay: playSelected,
    forget: (isGone: (target: QuickPlay) => boolean) => forgetTarget(id, isGone),
  }
}

const playSelected = (target: QuickPlay | null) => {
  const { selectedId } = useInstances.getState()
  if (selectedId) playInstance(selectedId, target)
}

export function WorldsPage() {
  const selected = useSelectedInstance()
  if (!selected) return null
  const { forget, ...props } = selected
  return <WorldsView key={props.instanceId} {...props} onRemoved={folder => forget(to => to.kind === 'world' && to.folder === folder)} />
}

export function ServersPage() {
  const selected = useSelectedInstance()
  if (!selected) return null
  const { forget, ...props } = selected
  return <ServersView key={props.instanceId} {...props} onRemoved={ip => forget(to => to.kind === 'server' && to.ip === ip)} />
}

export function ScreenshotsPage() {
  const selected = useSelectedInstance()
  const running = useOperations(state => state.running)
  if (!selected) return null
  const { instanceId, canPlay } = selected
  return <ScreenshotsView {...{ instanceId, canPlay, running }} onPlay={() => playSelected(null)} />
}

export function SkinsPage() {
  const account = useAccounts(state => activeAccount(state.accounts))
  const expired = useAccounts(state => account !== undefined && state.statuses[account.id] === 'needs_relogin')
  if (!account) return <SkinsView account={null} onSignIn={startMicrosoftLogin} onWorn={() => {}} />
  const { id, username, kind } = account
  const session = kind === 'offline' ? 'offline' : expired ? 'expired' : 'microsoft'
  return <SkinsView account={{ id, username, session }} onSignIn={startMicrosoftLogin} onWorn={texture => skinWorn(id, texture)} />
}
