import { useState } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import type { LogViewerProps } from '../features/logs/LogViewer'
import type { Failure } from '../native/errors'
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
import { call } from '../native/transport'
import { ask } from '../parts/ask'
import { exitCodes, findInstance, patchInstance, useInstances } from '../state/instances'
import { useOperations } from '../state/operations'
import { say } from '../state/say'
import { clearError, closeDialog, openDialog, showError, showInDialog, useUi } from '../state/ui'
import { Dialog } from '../ui/Dialog'
import { ErrorBoundary } from '../ui/ErrorBoundary'
import { LoadFailed } from '../ui/states'
import { later } from './later'

const AccountsDialog = later(async () => (await import('../features/accounts/AccountsDialog')).AccountsDialog)
const MicrosoftSignInDialog = later(async () => (await import('../features/accounts/MicrosoftSignInDialog')).MicrosoftSignInDialog)
const LogUploadDialog = later(async () => (await import('../features/logs/LogUploadDialog')).LogUploadDialog)
const LogViewer = later(async () => (await import('../features/logs/LogViewer')).LogViewer)

/** The dialogs that belong to the page as a whole, with what each does to it. */
export function DialogHost() {
  const dialogs = useUi(ui => ui.dialogs)
  const signIn = useAccounts(state => state.signIn)
  return (
    <>
      {dialogs.map(({ id, name, content }) => (
        <ErrorBoundary key={id} fallback={(error, retry) => <BrokenDialog {...{ error, retry }} onClose={() => closeDialog(name)} />}>
          {content}
        </ErrorBoundary>
      ))}
      {signIn && (
        <MicrosoftSignInDialog
          signIn={signIn}
          onRetry={startMicrosoftLogin}
          onAddOffline={addOfflineInstead}
          onClose={() => setSignIn(null)}
        />
      )}
    </>
  )
}

function BrokenDialog({ error, retry, onClose }: { error: Failure; retry: () => void; onClose: () => void }) {
  const t = useTranslate()
  return (
    <Dialog title={t('ui.cannotShow')} onClose={onClose}>
      <LoadFailed error={error} onRetry={retry} />
    </Dialog>
  )
}

async function addOfflineInstead(name: string) {
  const added = await addOfflineAccount(name)
  if (added) setSignIn(null)
  return added
}

const logName = (instanceId: string) => `log:${instanceId}`

/** Shows the log of an instance's last game, and follows it while that runs. */
export function openLog(instanceId: string) {
  const live = useOperations.getState().running.has(instanceId)
  showInDialog(logName(instanceId), <LogDialog {...{ instanceId, live, exitCode: exitCodes.get(instanceId) }} />)
}

export const isLogOpen = (instanceId: string) => useUi.getState().dialogs.some(({ name }) => name === logName(instanceId))

function LogDialog({ instanceId, live, exitCode }: Pick<LogViewerProps, 'instanceId' | 'live' | 'exitCode'>) {
  const [uploading, setUploading] = useState(false)
  const upload = async () => {
    setUploading(true)
    clearError()
    try {
      const answer = await call('upload_log', { instanceId })
      openDialog('log-upload', <LogUploadDialog upload={answer} onClose={() => closeDialog('log-upload')} />)
    } catch (error) {
      showError(error)
    }
    setUploading(false)
  }
  const instanceName = useInstances(() => findInstance(instanceId)?.name ?? '')
  return <LogViewer {...{ instanceId, instanceName, live, exitCode, uploading }} onUpload={upload} onClose={() => closeDialog(logName(instanceId))} />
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
      onSelect={id => void chooseAccount(id)}
      onRemove={removeAccount}
      onMicrosoftLogin={startMicrosoftLogin}
      onAddOffline={addOfflineAccount}
      onClose={() => closeDialog('accounts')}
    />
  )
}

/** Asks first when the selected instance would keep playing with another account. False when the user keeps that one. */
export async function chooseAccount(id: string) {
  const instance = findInstance(useInstances.getState().selectedId)
  if (instance?.account_override && instance.account_override !== id) {
    const account = useAccounts.getState().accounts.accounts.find(one => one.id === id)?.username ?? id
    const text = say('accountOverride.body', { instance: instance.name, account })
    if (!(await ask({ title: say('accountOverride.title'), text, confirm: say('accountOverride.confirm') }))) return false
    void patchInstance(instance.id, { account_override: null })
  }
  await selectAccount(id)
  return true
}
