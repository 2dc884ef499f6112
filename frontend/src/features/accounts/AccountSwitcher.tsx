import { Lock, TriangleAlert, UserRound } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Account } from '../../native/records'
import { AccountAvatar } from './AccountAvatar'

export interface AccountSwitcherProps {
  /** The account that the selected instance plays with. */
  account: Account | null
  /** Whether that is because the instance always uses it. */
  overridden: boolean
  /** Whether its Microsoft session has ended. */
  expired: boolean
  onOpen: () => void
}

export function AccountSwitcher({ account, overridden, expired, onOpen }: AccountSwitcherProps) {
  const t = useTranslate()
  const note = (
    expired ? 'account.reloginRequired'
    : overridden ? 'account.instanceOverride'
    : account ? 'account.manageAccounts'
    : 'account.addToPlay'
  )
  return (
    <button
      type="button"
      title={t('account.manageAccounts')}
      onClick={onOpen}
      className="flex items-center gap-2.5 rounded-[10px] border border-edge bg-ink-900 p-2 text-left transition-colors hover:bg-ink-800"
    >
      {account ? (
        <AccountAvatar account={account} size={32} />
      ) : (
        <span className="grid size-8 shrink-0 place-items-center rounded-md bg-ink-700 text-muted">
          <UserRound size={16} />
        </span>
      )}
      <span className="min-w-0">
        <span className="block truncate font-medium text-fg">{account?.username ?? t('account.noAccount')}</span>
        <span
          className={`flex items-center gap-1 text-2xs [&>svg]:size-3 [&>svg]:shrink-0 ${expired ? 'text-warn' : 'text-muted'}`}
        >
          {expired ? <TriangleAlert /> : overridden && <Lock />}
          <span className="truncate">{t(note)}</span>
        </span>
      </span>
    </button>
  )
}
