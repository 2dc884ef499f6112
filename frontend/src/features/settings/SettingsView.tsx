import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { LauncherSettings } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { View } from '../../ui/layout'
import { TabBar, TabPanel } from '../../ui/Tabs'
import { DefaultsTab } from './DefaultsTab'
import { settingsEditor } from './editor'
import { LauncherTab } from './LauncherTab'

export interface SettingsViewProps {
  settings: LauncherSettings
  onSaveSettings: (fields: Partial<LauncherSettings>) => void
  onShowChangelog: () => void
  onReplayTour: () => void
}

const tabs = { defaults: DefaultsTab, launcher: LauncherTab }
type TabId = keyof typeof tabs

export function SettingsView({ settings, onSaveSettings, ...actions }: SettingsViewProps) {
  const t = useTranslate()
  const [tab, setTab] = useState<TabId>('defaults')
  const defaults = useNative('default-settings', () => call('default_settings')).value
  const Tab = tabs[tab]
  const options = (Object.keys(tabs) as TabId[]).map(id => ({ id, label: t(`settings.tab.${id}`) }))
  return (
    <View
      title={t('settings.title')}
      subtitle={t('settings.subtitle')}
      actions={<TabBar id="settings" value={tab} onChange={setTab} tabs={options} />}
      tab={tab}
      narrow
    >
      <TabPanel id="settings" tab={tab} className="flex flex-col gap-4">
        <Tab {...settingsEditor(settings, onSaveSettings, defaults)} defaults={defaults} {...actions} />
      </TabPanel>
    </View>
  )
}
