import { Plus } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'

interface Props {
  /** Answers whether the account was added. */
  onAdd: (name: string) => Promise<boolean>
  autoFocus?: boolean
}

export function OfflineForm({ onAdd, autoFocus }: Props) {
  const t = useTranslate()
  const [name, setName] = useState('')
  const [adding, setAdding] = useState(false)
  const add = async (event: FormEvent) => {
    event.preventDefault()
    if (adding || name.trim() === '') return
    setAdding(true)
    if (await onAdd(name.trim())) setName('')
    setAdding(false)
  }
  const unusual = name.trim() !== '' && !/^\w{3,16}$/.test(name.trim())
  return (
    <form onSubmit={add}>
      <FormField label={t('account.addOffline')} hint={<NameHint warn={unusual} />}>
        <div className="flex gap-2">
          <input
            value={name}
            onChange={event => setName(event.target.value)}
            placeholder={t('account.username')}
            aria-label={t('account.username')}
            aria-invalid={unusual}
            spellCheck={false}
            autoFocus={autoFocus}
            className="field min-w-0 flex-1"
          />
          <Button submit icon={<Plus />} busy={adding} disabled={name.trim() === ''}>
            {t('common.add')}
          </Button>
        </div>
      </FormField>
    </form>
  )
}

function NameHint({ warn }: { warn: boolean }) {
  const t = useTranslate()
  return (
    <>
      <span role={warn ? 'alert' : undefined} className={`block ${warn ? 'text-warn' : ''}`}>
        {t(warn ? 'account.nameUnusual' : 'account.nameRule')}
      </span>
      {t('account.offlineHint')}
    </>
  )
}
