import { MemoryStick } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { AccountStore, Instance, LauncherSettings, LaunchProgress, ModpackStatus } from '../../native/records'
import { BackButton } from '../../ui/Button'
import { SectionCard, TwoColumnLayout, View } from '../../ui/layout'
import { MemoryRange } from '../../ui/memory'

export interface InstanceSettingsViewProps {
  instance: Instance
  settings: LauncherSettings
  accounts: AccountStore
  /** Known only while the instance is the selected one. */
  modStatus: ModpackStatus | null
  /** Whether a pack operation is under way. */
  maintaining: boolean
  progress: LaunchProgress | null
  onBack: () => void
  onSaveInstance: (fields: Partial<Instance>) => void
  /** Reads the instances again, after a command that changed one. */
  onRefresh: () => void
  /** Deletes the instance and leaves the view; rejects when it cannot. */
  onDelete: () => Promise<void>
  onError: (text: string) => void
}

export function InstanceSettingsView({ instance, settings, onBack, onSaveInstance }: InstanceSettingsViewProps) {
  const t = useTranslate()
  return (
    <View title={instance.name} lead={<BackButton onClick={onBack} title={t('common.back')} />}>
      <TwoColumnLayout>
        <SectionCard title={t('instanceSettings.memory.title')} icon={<MemoryStick />}>
          <MemoryRange
            max={instance.max_memory_mb ?? settings.default_max_memory_mb}
            min={instance.min_memory_mb ?? settings.default_min_memory_mb}
            onChange={(max_memory_mb, min_memory_mb) => onSaveInstance({ max_memory_mb, min_memory_mb })}
          />
        </SectionCard>
      </TwoColumnLayout>
    </View>
  )
}
