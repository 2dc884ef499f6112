import { Check, LogOut, Plus, UsersRound } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { AccountStore } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { AccountAvatar } from './AccountAvatar'

export interface AccountsDialogProps {
  accounts: AccountStore
  avatarVersion: number
  /** The account that the selected instance plays with. */
  activeId: string | null
  /** Changes when all sessions should be checked again. */
  recheck: number
  onSelect: (id: string) => void
  onRemove: (id: string) => Promise<void>
  onMicrosoftLogin: () => void
  onAddOffline: (name: string) => Promise<void>
  onClose: () => void
}

export function AccountsDialog(props: AccountsDialogProps) {
  const { accounts, avatarVersion, activeId, onSelect, onRemove, onMicrosoftLogin, onAddOffline, onClose } = props
  const t = useTranslate()
  const [name, setName] = useState('')
  const add = async () => {
    if (name.trim() === '') return
    await onAddOffline(name.trim())
    setName('')
  }
  return (
    <Dialog title={t('account.accounts')} icon={<UsersRound />} onClose={onClose} className="flex flex-col gap-4 p-5">
      {accounts.accounts.length === 0 && <p className="text-muted">{t('account.noAccounts')}</p>}
      <ul className="flex flex-col gap-1">
        {accounts.accounts.map(account => (
          <li key={account.id} className="flex items-center gap-2 rounded-[10px] p-1.5 hover:bg-ink-800">
            <button
              type="button"
              onClick={() => onSelect(account.id)}
              className="flex min-w-0 flex-1 items-center gap-3 text-left"
            >
              <AccountAvatar account={account} size={32} version={avatarVersion} />
              <span className="min-w-0">
                <span className="block truncate font-medium text-fg">{account.username}</span>
                <span className="block text-2xs text-muted">
                  {t(account.kind === 'offline' ? 'account.offlineAccount' : 'account.microsoft')}
                </span>
              </span>
            </button>
            {account.id === activeId && <Check className="size-4 text-accent" />}
            <IconButton icon={<LogOut />} title={t('account.signOut')} onClick={() => void onRemove(account.id)} />
          </li>
        ))}
      </ul>
      <Button onClick={onMicrosoftLogin}>{t('account.signInMicrosoft')}</Button>
      <FormField label={t('account.addOffline')} hint={t('account.offlineHint')}>
        <div className="flex gap-2">
          <input
            value={name}
            onChange={event => setName(event.target.value)}
            onKeyDown={event => event.key === 'Enter' && void add()}
            placeholder={t('account.username')}
            spellCheck={false}
            className="field min-w-0 flex-1"
          />
          <Button icon={<Plus />} onClick={add} disabled={name.trim() === ''}>
            {t('common.add')}
          </Button>
        </div>
      </FormField>
    </Dialog>
  )
}
