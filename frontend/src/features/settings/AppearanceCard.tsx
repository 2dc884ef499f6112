import { Palette } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { themeAccent } from '../../theme/themes'
import { AccentPicker } from '../../ui/colors'
import { FormField, ToggleRow } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import type { SettingsEditor } from './editor'
import { ThemePicker } from '../../parts/look/ThemePicker'

export function AppearanceCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard
      title={t('settings.appearance.title')}
      icon={<Palette />}
      onReset={reset('theme', 'accent_color', 'reduce_motion', 'high_contrast', 'close_to_tray')}
    >
      <ThemePicker value={settings.theme} onChange={theme => save({ theme, accent_color: themeAccent(theme) })} />
      <div className="grid grid-cols-2 gap-x-10 border-t border-edge pt-4">
        <FormField label={t('settings.appearance.accent')} hint={t('settings.appearance.accentHint')}>
          <AccentPicker value={settings.accent_color} onChange={accent_color => save({ accent_color })} />
        </FormField>
        <div className="flex flex-col gap-4">
          <ToggleRow
            label={t('settings.appearance.reduceMotion')}
            description={t('settings.appearance.reduceMotionHint')}
            checked={settings.reduce_motion}
            onChange={reduce_motion => save({ reduce_motion })}
          />
          <ToggleRow
            label={t('settings.appearance.highContrast')}
            description={t('settings.appearance.highContrastHint')}
            checked={settings.high_contrast}
            onChange={high_contrast => save({ high_contrast })}
          />
          <ToggleRow
            label={t('settings.appearance.closeToTray')}
            description={t('settings.appearance.closeToTrayHint')}
            checked={settings.close_to_tray}
            onChange={close_to_tray => save({ close_to_tray })}
          />
        </div>
      </div>
    </SectionCard>
  )
}
