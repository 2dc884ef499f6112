import { Suspense, useEffect, useRef, useState } from 'react'
import type { AddInstanceDialogProps } from '../features/add-instance/AddInstanceDialog'
import type { Instance } from '../native/records'
import { call, errorText } from '../native/transport'
import {
  activeAccount,
  addOfflineAccount,
  checkSessions,
  removeAccount,
  selectAccount,
  setSignIn,
  startMicrosoftLogin,
  useAccounts,
} from '../state/accounts'
import { findInstance, patchInstance, refreshInstances, selectInstance, useInstances } from '../state/instances'
import { installPack, useOperations } from '../state/operations'
import { patchSettings, useSettings } from '../state/settings'
import { clearError, closeDialog, openDialog, showError, showView, useUi } from '../state/ui'
import { useNative } from '../state/useNative'
import { later } from './later'

const AccountOverrideDialog = later(async () => (await import('../features/accounts/AccountOverrideDialog')).AccountOverrideDialog)
const AccountsDialog = later(async () => (await import('../features/accounts/AccountsDialog')).AccountsDialog)
const MicrosoftSignInDialog = later(async () => (await import('../features/accounts/MicrosoftSignInDialog')).MicrosoftSignInDialog)
const AddInstanceDialog = later(async () => (await import('../features/add-instance/AddInstanceDialog')).AddInstanceDialog)
const LogUploadDialog = later(async () => (await import('../features/logs/LogUploadDialog')).LogUploadDialog)
const LogViewer = later(async () => (await import('../features/logs/LogViewer')).LogViewer)

export const showInstance = (id: string) => {
  selectInstance(id)
  showView('play')
}

/** The dialogs that belong to the page as a whole, with what each does to it. */
export function DialogHost() {
  const dialogs = useUi(ui => ui.dialogs)
  const signIn = useAccounts(state => state.signIn)
  return (
    <>
      {dialogs.map(({ name, content }) => (
        <Suspense key={name}>{content}</Suspense>
      ))}
      <Suspense>
        {signIn && (
          <MicrosoftSignInDialog
            signIn={signIn}
            onRetry={startMicrosoftLogin}
            onAddOffline={addOfflineInstead}
            onClose={() => setSignIn(null)}
          />
        )}
      </Suspense>
    </>
  )
}

async function addOfflineInstead(name: string) {
  const added = await addOfflineAccount(name)
  if (added) setSignIn(null)
  return added
}

export const openLog = (instanceId: string, live: boolean) =>
  openDialog('log', <LogDialog instanceId={instanceId} live={live} />)

function LogDialog({ instanceId, live }: { instanceId: string; live: boolean }) {
  const [uploading, setUploading] = useState(false)
  const upload = async () => {
    setUploading(true)
    clearError()
    try {
      const answer = await call('upload_log', { instanceId })
      openDialog('log-upload', <LogUploadDialog upload={answer} onClose={() => closeDialog('log-upload')} />)
    } catch (error) {
      showError(errorText(error))
    }
    setUploading(false)
  }
  const instanceName = useInstances(() => findInstance(instanceId)?.name ?? '')
  return <LogViewer {...{ instanceId, instanceName, live, uploading }} onUpload={upload} onClose={() => closeDialog('log')} />
}

type AddInstanceStart = Pick<AddInstanceDialogProps, 'startTab' | 'importOnly' | 'share' | 'file'>

/** Opens the dialog, or gives the open one something else to start from. */
export const openAddInstance = (start: AddInstanceStart = {}) => openDialog('add-instance', <AddInstance {...start} />)

export const closeAddInstance = () => closeDialog('add-instance')

function AddInstance(start: AddInstanceStart) {
  const settings = useSettings(state => state.settings)
  const installing = useOperations(state => state.install !== null)
  const featured = useNative('featured-packs', () => call('featured_packs'))
  const downloads = useNative('download-folder', () => call('default_download_dir'))
  const own = settings?.manual_download_folders ?? []
  const open = useRef(true)
  useEffect(() => {
    open.current = true
    return () => void (open.current = false)
  }, [])
  const created = async ({ id }: Instance) => {
    const awaited = open.current // who has closed the dialog meanwhile is busy with something else
    if (awaited) closeAddInstance()
    await refreshInstances().catch(error => showError(errorText(error)))
    if (awaited) showInstance(id)
  }
  return (
    <AddInstanceDialog
      {...start}
      installing={installing}
      featured={{
        packs: featured.value ?? [],
        enabled: settings?.show_featured ?? true,
        onOpen: id => {
          if (!settings?.show_featured) void patchSettings({ show_featured: true })
          closeAddInstance()
          showInstance(id)
        },
      }}
      downloadFolders={own.length > 0 || !downloads.value ? own : [downloads.value]}
      onDownloadFoldersChange={manual_download_folders => patchSettings({ manual_download_folders })}
      onInstall={(request, optional, manualMods) =>
        void installPack(() => {
          const common = { name: request.name, source: request.source, optional, manualMods }
          if (request.kind === 'file') return call('install_modpack_file', { ...common, filePath: request.path })
          return call('install_modpack', { ...common, projectId: request.projectId, versionId: request.versionId })
        })
      }
      onCreated={created}
      onClose={closeAddInstance}
      onError={showError}
    />
  )
}

export const openAccounts = () => openDialog('accounts', <Accounts />)

/** The account that the selected instance plays with. */
export function usePlayer() {
  const { accounts, statuses } = useAccounts()
  const override = useInstances(state => findInstance(state.selectedId)?.account_override)
  const own = accounts.accounts.find(account => account.id === override)
  const account = own ?? activeAccount(accounts) ?? null
  return { account, overridden: own !== undefined, expired: account !== null && statuses[account.id] === 'needs_relogin' }
}

function Accounts() {
  const { accounts, statuses, checking } = useAccounts()
  const { account, overridden } = usePlayer()
  return (
    <AccountsDialog
      accounts={accounts}
      activeId={account?.id ?? null}
      overridden={overridden}
      statuses={statuses}
      checking={checking}
      onRecheck={checkSessions}
      onSelect={chooseAccount}
      onRemove={removeAccount}
      onMicrosoftLogin={startMicrosoftLogin}
      onAddOffline={addOfflineAccount}
      onClose={() => closeDialog('accounts')}
    />
  )
}

/** Asks first when the selected instance would keep playing with another account. */
export function chooseAccount(id: string) {
  const instance = findInstance(useInstances.getState().selectedId)
  if (!instance?.account_override || instance.account_override === id) return void selectAccount(id)
  const account = useAccounts.getState().accounts.accounts.find(one => one.id === id)
  openDialog(
    'account-override',
    <AccountOverrideDialog
      instanceName={instance.name}
      accountName={account?.username ?? id}
      onCancel={() => closeDialog('account-override')}
      onConfirm={() => {
        patchInstance(instance.id, { account_override: null })
        void selectAccount(id)
      }}
    />,
  )
}
