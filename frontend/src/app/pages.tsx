import { useEffect, useRef } from 'react'
import { PlayView } from '../features/play/PlayView' // the first view of nearly every start
import type { Instance } from '../native/records'
import { call } from '../native/transport'
import { moveToTrash } from '../parts/moveToTrash'
import { activeAccount, useAccounts } from '../state/accounts'
import { deleteInstance, patchInstance, refreshModStatus, selectInstance, useInstances } from '../state/instances'
import { cancelOperation, isInUse, stopGame, useOperations } from '../state/operations'
import { followsSource, goOnWithout, setPackLocked, tryAgain, workOnPack } from '../state/packs'
import { changeFolders, patchSettings, receiveSettings, useSettings } from '../state/settings'
import { usePendingChanges } from '../state/shares'
import { openInstanceSettings, showError, showView, useUi } from '../state/ui'
import { useNative } from '../state/useNative'
import { PackDropZone } from '../ui/fileDrop'
import { openAccounts } from './dialogs'
import { openChangelog } from './launcherDialogs'
import { later } from './later'
import { replayTour } from './onboarding'
import { openAddInstance, openPackUpdate, openShare, playInstance } from './packDialogs'
import { openExport, openSharing } from './shareDialogs'

const ContentView = later(async () => (await import('../features/content/ContentView')).ContentView)
const InstancesView = later(async () => (await import('../features/instances/InstancesView')).InstancesView)
const InstanceSettingsView = later(
  async () => (await import('../features/instance-settings/InstanceSettingsView')).InstanceSettingsView,
)
const SettingsView = later(async () => (await import('../features/settings/SettingsView')).SettingsView)

// Each page gives a view what it shows and does what it asks for, so that views know neither stores nor each other.

const showPlay = () => showView('play')

export function InstancesPage() {
  const { instances, selectedId } = useInstances()
  const running = useOperations(state => state.running)
  const maintaining = useOperations(state => state.maintaining)
  const working = useOperations(state => state.working)
  const installingId = useOperations(state => state.installs[0]?.instanceId ?? null)
  const accountName = useAccounts(state => activeAccount(state.accounts)?.username ?? null)
  const settings = useSettings(state => state.settings)
  return (
    <PackDropZone onPack={file => openAddInstance({ file })} onShare={openShare} className="h-full">
      <InstancesView
        instances={instances}
        showFeatured={settings?.show_featured ?? true}
        folders={settings?.instance_folders ?? []}
        selectedId={selectedId}
        runningIds={running}
        maintainingIds={maintaining}
        workingIds={working}
        installingId={installingId}
        accountName={accountName}
        onChangeFolders={change => void changeFolders(change)}
        onSaveInstance={patchInstance}
        onSelect={selectInstance}
        onShow={showPlay}
        onOpenSettings={openInstanceSettings}
        onShare={openSharing}
        onExport={openExport}
        onAdd={() => openAddInstance()}
        onBrowse={() => openAddInstance({ startTab: 'modrinth' })}
        onAddAccount={openAccounts}
        onPlay={id => playInstance(id, null)}
        onDelete={id => void moveToTrash([id], deleteInstance).catch(showError)}
      />
    </PackDropZone>
  )
}

export function PlayPage() {
  const { instances, selectedId, modStatus } = useInstances()
  const { working, maintaining, running, stopped, progress } = useOperations()
  const { accounts } = useAccounts(state => state.accounts)
  const settings = useSettings(state => state.settings)
  const instance = instances.find(one => one.id === selectedId)
  const pending = usePendingChanges(instance)
  useEffect(() => {
    // The pack may have a new version since the instance was selected. Without a status the first one is on its way.
    if (useInstances.getState().modStatus) void refreshModStatus()
  }, [])
  if (!instance || !settings) return null
  const { id } = instance
  return (
    <PlayView
      key={id}
      instance={instance}
      busy={working.has(id) || maintaining.has(id)}
      running={running.has(id)}
      stopping={stopped.has(id)}
      progress={progress[id] ?? null}
      packStatus={modStatus}
      canPlay={accounts.length > 0}
      settings={settings}
      overrideAccount={accounts.find(account => account.id === instance.account_override)?.username ?? null}
      onPlay={quickPlay => playInstance(id, quickPlay)}
      onStop={() => stopGame(id)}
      onCancel={() => void cancelOperation(id)}
      onSignIn={openAccounts}
      onSaveInstance={fields => patchInstance(id, fields)}
      onOpenSettings={() => openInstanceSettings(id)}
      sharePending={pending.value ?? false}
      onShare={() => openSharing(id)}
      onUpdatePack={versionId => openPackUpdate(instance, versionId)}
      onRetryPack={() =>
        followsSource(instance) || modStatus?.shared_copy ?
          void tryAgain(id, modStatus).catch(showError)
        : openPackUpdate(instance, modStatus?.stopped?.version ?? null)
      }
      onGoOnWithout={() => void goOnWithout(id, modStatus).catch(showError)}
    />
  )
}

export function ContentPage() {
  const { instances, selectedId } = useInstances()
  const maintaining = useOperations(state => state.maintaining)
  const working = useOperations(state => state.working)
  const running = useOperations(state => state.running)
  const hasAccount = useAccounts(state => state.accounts.accounts.length > 0)
  const instance = instances.find(one => one.id === selectedId)
  if (!instance) return null
  const { id } = instance
  const busy = maintaining.has(id) || working.has(id)
  return (
    <ContentView
      instance={instance}
      busy={busy}
      onSetLocked={locked => setPackLocked(id, locked)}
      onPlay={hasAccount && !busy && !running.has(id) ? () => playInstance(id, null) : undefined}
    />
  )
}

/** Asked again after each work on the pack. */
function usePackStatus(instance: Instance | undefined, busy: boolean) {
  const instanceId = instance?.id ?? null // also of packs that came as files
  const status = useNative(instanceId && `modpack-status:${instanceId}`, () => call('modpack_status', { instanceId: instanceId! }))
  const { reload } = status
  const wasBusy = useRef(busy)
  useEffect(() => {
    if (wasBusy.current && !busy) void reload()
    wasBusy.current = busy
  }, [busy, reload])
  return status
}

export function InstanceSettingsPage() {
  const id = useUi(ui => ui.settingsInstanceId)
  const instances = useInstances(state => state.instances)
  const accounts = useAccounts(state => state.accounts.accounts)
  const settings = useSettings(state => state.settings)
  const inUse = useOperations(all => id !== null && isInUse(all, id))
  const instance = instances.find(one => one.id === id)
  const busy = useOperations(state => id !== null && state.maintaining.has(id))
  const progress = useOperations(state => (id !== null && state.progress[id]) || null)
  const status = usePackStatus(instance, busy)
  if (!instance || !settings) return null
  return (
    <InstanceSettingsView
      key={instance.id}
      instance={instance}
      settings={settings}
      accounts={accounts}
      inUse={inUse}
      modpack={{
        status: status.value ?? null,
        busy,
        progress,
        onCheckUpdates: async () => {
          await status.reload()
          await workOnPack(instance.id, 'sync_modpack')
        },
        onUpdate: versionId => openPackUpdate(instance, versionId),
      }}
      onBack={() => showView('instances')}
      onShare={() => openSharing(instance.id)}
      onExport={configId => openExport(instance.id, configId)}
      onSaveInstance={fields => patchInstance(instance.id, fields)}
      onDelete={() => moveToTrash([instance.id], deleteInstance)} // the view is left when the instance is gone
    />
  )
}

export function SettingsPage() {
  const settings = useSettings(state => state.settings)
  useEffect(() => {
    // The keyring, which has the key for CurseForge, may not have answered before.
    call('get_settings').then(receiveSettings, () => {})
  }, [])
  if (!settings) return null
  return (
    <SettingsView
      settings={settings}
      onSaveSettings={patchSettings}
      onShowChangelog={() => openChangelog(false)}
      onReplayTour={replayTour}
    />
  )
}
