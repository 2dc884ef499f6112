import { UserRound } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Account } from '../../native/records'
import { FormField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'
import { Warning } from '../../ui/Warning'
import type { CardProps } from './card'

export function AccountCard({ instance, accounts, onSaveInstance }: CardProps & { accounts: Account[] }) {
  const t = useTranslate()
  const chosen = instance.account_override
  const missing = chosen !== null && !accounts.some(account => account.id === chosen)
  const label = ({ username, kind }: Account) =>
    kind === 'offline' ? `${username} (${t('account.offlineAccount')})` : username
  return (
    <SectionCard title={t('instanceSettings.account.title')} icon={<UserRound />}>
      <FormField label={t('instanceSettings.account.override')} hint={t('instanceSettings.account.overrideHint')}>
        <SelectMenu
          label={t('instanceSettings.account.override')}
          value={chosen ?? ''}
          onChange={id => onSaveInstance({ account_override: id || null })}
          options={[
            { value: '', label: t('instanceSettings.account.useSelected') },
            ...accounts.map(account => ({ value: account.id, label: label(account) })),
          ]}
        />
      </FormField>
      {missing && <Warning>{t('instanceSettings.account.missing')}</Warning>}
    </SectionCard>
  )
}
