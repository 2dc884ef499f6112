import { Check, Cookie, LogOut, RefreshCw, TriangleAlert, UsersRound } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Account, AccountStatus, AccountStore } from '../../native/records'
import { call } from '../../native/transport'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button, IconButton } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { AccountAvatar } from './AccountAvatar'
import { MicrosoftLogo } from '../../parts/accounts/MicrosoftLogo'
import { OfflineForm } from '../../parts/accounts/OfflineForm'

export interface AccountsDialogProps {
  accounts: AccountStore
  /** The account that the selected instance plays with. */
  activeId: string | null
  /** Whether that is because the instance always uses it. */
  overridden: boolean
  statuses: Record<string, AccountStatus>
  checking: boolean
  onRecheck: () => void
  onSelect: (id: string) => void
  onRemove: (id: string) => Promise<void>
  onMicrosoftLogin: () => void
  onAddOffline: (name: string) => Promise<boolean>
  onClose: () => void
}

export function AccountsDialog(props: AccountsDialogProps) {
  const { accounts, activeId, overridden, statuses, checking, onRecheck, onMicrosoftLogin, onAddOffline, onClose } = props
  const t = useTranslate()
  const hasMicrosoft = accounts.accounts.some(account => account.kind === 'microsoft')
  const resetSignIn = async () => {
    try {
      await call('clear_ms_login_cookies')
      pushToast(t('account.cookiesResetToast'), 'success')
    } catch (error) {
      showError(error)
    }
  }
  const footer = (
    <>
      {hasMicrosoft && (
        <Button
          variant="quiet"
          size="sm"
          icon={<RefreshCw />}
          title={t('account.recheckTitle')}
          busy={checking}
          onClick={onRecheck}
        >
          {t('account.recheck')}
        </Button>
      )}
      <Button
        variant="quiet"
        size="sm"
        icon={<Cookie />}
        title={t('account.clearCookiesTitle')}
        onClick={resetSignIn}
        className="ml-auto"
      >
        {t('account.clearCookies')}
      </Button>
    </>
  )
  return (
    <Dialog title={t('account.accounts')} icon={<UsersRound />} onClose={onClose} className="flex flex-col gap-4 p-5" footer={footer}>
      {accounts.accounts.length === 0 ? (
        <p className="text-soft">{t('account.noAccounts')}</p>
      ) : (
        <ul className="menu-scroll -mx-2 flex max-h-[40vh] shrink-0 flex-col gap-1 overflow-y-auto px-2">
          {accounts.accounts.map(account => (
            <AccountRow
              key={account.id}
              account={account}
              active={account.id === activeId}
              activeNote={t(overridden ? 'account.instanceOverride' : 'account.active')}
              expired={statuses[account.id] === 'needs_relogin'}
              onSelect={() => props.onSelect(account.id)}
              onRemove={() => void props.onRemove(account.id)}
              onRelogin={onMicrosoftLogin}
            />
          ))}
        </ul>
      )}
      <Button size="lg" icon={<MicrosoftLogo />} onClick={onMicrosoftLogin}>
        {t('account.signInMicrosoft')}
      </Button>
      <hr className="border-edge" />
      <OfflineForm onAdd={onAddOffline} autoFocus={accounts.accounts.length === 0} />
    </Dialog>
  )
}

interface RowProps {
  account: Account
  active: boolean
  activeNote: string
  /** Whether its Microsoft session has ended. */
  expired: boolean
  onSelect: () => void
  onRemove: () => void
  onRelogin: () => void
}

function AccountRow({ account, active, activeNote, expired, onSelect, onRemove, onRelogin }: RowProps) {
  const t = useTranslate()
  return (
    <li
      className={`group flex items-center gap-2 rounded-[10px] border p-2 transition-colors ${active ? 'border-ambrel-500/40 bg-ambrel-500/8' : 'border-transparent hover:bg-fg/5'}`}
    >
      <button
        type="button"
        aria-pressed={active}
        onClick={onSelect}
        className="flex min-w-0 flex-1 items-center gap-3 rounded-md text-left"
      >
        <AccountAvatar account={account} size={36} />
        <span className="min-w-0">
          <span className="block truncate font-medium text-fg">{account.username}</span>
          <span className="block truncate text-2xs text-muted">
            {t(account.kind === 'offline' ? 'account.offlineAccount' : 'account.microsoft')}
            {active && ` · ${activeNote}`}
          </span>
        </span>
      </button>
      <IconButton
        icon={<LogOut />}
        title={t('account.signOut')}
        onClick={onRemove}
        size="sm"
        danger
        className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      />
      {expired ? (
        <Button size="sm" icon={<TriangleAlert className="text-warn" />} title={t('account.reloginTitle')} onClick={onRelogin}>
          {t('account.relogin')}
        </Button>
      ) : (
        active && <Check className="mr-1 size-4 shrink-0 text-accent" />
      )}
    </li>
  )
}
