import type { ReactNode } from 'react'
import type { TextKey } from '../../i18n/translate'
import type { Instance, LauncherSettings } from '../../native/records'
import { MemoryRange } from '../../ui/memory'

export interface QuickSettingProps {
  instance: Instance
  settings: LauncherSettings
  onSaveInstance: (fields: Partial<Instance>) => void
  onOpenSettings: () => void
}

export interface QuickSetting {
  /** What `pinned_settings` of an instance stores. */
  id: string
  label: TextKey
  /** Draws its own label. */
  selfLabelled?: boolean
  applies?: (instance: Instance) => boolean
  control: (props: QuickSettingProps) => ReactNode
}

/** The settings that can be pinned to an instance's play view, in the order in which they are offered. */
export const quickSettings: QuickSetting[] = [
  {
    id: 'max_memory',
    label: 'instanceSettings.memory.title',
    control: ({ instance, settings, onSaveInstance }) => (
      <MemoryRange
        max={instance.max_memory_mb ?? settings.default_max_memory_mb}
        min={instance.min_memory_mb ?? settings.default_min_memory_mb}
        onChange={(max_memory_mb, min_memory_mb) => onSaveInstance({ max_memory_mb, min_memory_mb })}
      />
    ),
  },
]

/** In the order in which they were pinned. */
export const pinnedQuickSettings = (instance: Instance) =>
  (instance.pinned_settings ?? [])
    .map(id => quickSettings.find(setting => setting.id === id))
    .filter(setting => setting !== undefined && (setting.applies?.(instance) ?? true)) as QuickSetting[]
