import { useTranslate } from '../../i18n/TranslationScope'
import { ConfirmDialog } from '../../ui/Dialog'

interface Props {
  instanceName: string
  accountName: string
  onConfirm: () => void
  onCancel: () => void
}

export function AccountOverrideDialog({ instanceName, accountName, onConfirm, onCancel }: Props) {
  const t = useTranslate()
  return (
    <ConfirmDialog
      title={t('accountOverride.title')}
      confirm={t('accountOverride.confirm')}
      onConfirm={onConfirm}
      onClose={onCancel}
    >
      {t('accountOverride.body', { instance: instanceName, account: accountName })}
    </ConfirmDialog>
  )
}
