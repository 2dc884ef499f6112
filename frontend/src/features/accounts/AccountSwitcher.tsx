import { ChevronsUpDown, UserRound } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { AccountStore } from '../../native/records'
import { activeAccount } from '../../state/accounts'
import { AccountAvatar } from './AccountAvatar'

export interface AccountSwitcherProps {
  accounts: AccountStore
  avatarVersion: number
  /** The account that the selected instance always plays with. It may be gone. */
  overrideId: string | null
  onOpen: () => void
}

export function AccountSwitcher({ accounts, avatarVersion, overrideId, onOpen }: AccountSwitcherProps) {
  const t = useTranslate()
  const override = accounts.accounts.find(account => account.id === overrideId)
  const account = override ?? activeAccount(accounts)
  return (
    <button
      type="button"
      title={t('account.manageAccounts')}
      onClick={onOpen}
      className="flex items-center gap-2.5 rounded-[10px] border border-edge bg-ink-900 p-2 text-left transition-colors hover:bg-ink-800"
    >
      {account ? (
        <AccountAvatar account={account} size={32} version={avatarVersion} />
      ) : (
        <span className="grid size-8 shrink-0 place-items-center rounded-md bg-ink-700 text-muted">
          <UserRound size={16} />
        </span>
      )}
      <span className="mr-auto min-w-0">
        <span className="block truncate font-medium text-fg">{account?.username ?? t('account.noAccount')}</span>
        <span className="block truncate text-2xs text-muted">
          {t(override ? 'account.instanceOverride' : account ? 'account.manageAccounts' : 'account.addToPlay')}
        </span>
      </span>
      <ChevronsUpDown className="size-3.5 shrink-0 text-muted" />
    </button>
  )
}
