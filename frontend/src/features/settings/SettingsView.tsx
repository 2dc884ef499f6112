import { Palette } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { LauncherSettings } from '../../native/records'
import { themeAccent, themes } from '../../theme/themes'
import { AccentPicker } from '../../ui/colors'
import { FormField } from '../../ui/fields'
import { SectionCard, TwoColumnLayout, View } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'

export interface SettingsViewProps {
  settings: LauncherSettings
  onSaveSettings: (fields: Partial<LauncherSettings>) => void
  onError: (text: string) => void
}

export function SettingsView({ settings, onSaveSettings }: SettingsViewProps) {
  const t = useTranslate()
  return (
    <View title={t('settings.title')} subtitle={t('settings.subtitle')}>
      <TwoColumnLayout>
        <SectionCard title={t('settings.appearance.title')} icon={<Palette />}>
          <FormField label={t('settings.appearance.theme')}>
            <SelectMenu
              value={settings.theme}
              onChange={theme => onSaveSettings({ theme, accent_color: themeAccent(theme) })}
              options={themes.map(({ id, label }) => ({ value: id, label: t(label) }))}
            />
          </FormField>
          <FormField label={t('settings.appearance.accent')}>
            <AccentPicker value={settings.accent_color} onChange={accent_color => onSaveSettings({ accent_color })} />
          </FormField>
        </SectionCard>
      </TwoColumnLayout>
    </View>
  )
}
