import { useTranslate } from '../../i18n/TranslationScope'
import { availableLanguages } from '../../i18n/translate'
import { SelectMenu } from '../../ui/SelectMenu'

export function LanguageMenu({ value, onChange }: { value: string; onChange: (id: string) => void }) {
  const t = useTranslate()
  return (
    <SelectMenu
      label={t('settings.language.display')}
      value={value}
      onChange={onChange}
      options={availableLanguages.map(({ id, label, complete }) => ({
        value: id,
        label: complete ? label : `${label} (${t('settings.language.notComplete')})`,
      }))}
    />
  )
}
