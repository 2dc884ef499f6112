import type { ComponentType } from 'react'
import type { TextKey } from '../../i18n/translate'
import type { Instance, LauncherSettings, ModpackStatus } from '../../native/records'

export interface QuickSettingProps {
  /** What the setting is called, for a control that does not say so itself. */
  label: string
  instance: Instance
  settings: LauncherSettings
  /** What is known of the instance's pack. */
  packStatus: ModpackStatus | null
  onSaveInstance: (fields: Partial<Instance>) => void
  onOpenSettings: () => void
  /** Moves to a version of the pack, by its id, or checks the present one. */
  onUpdatePack: (versionId: string | null) => void
}

export interface QuickSetting {
  /** What `pinned_settings` of an instance stores. */
  id: string
  label: TextKey
  labelsItself?: boolean
  /** Whether it makes sense for an instance; it does for all when missing. */
  applies?: (instance: Instance) => boolean
  Control: ComponentType<QuickSettingProps>
}
