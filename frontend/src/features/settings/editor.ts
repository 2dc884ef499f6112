import type { LauncherSettings } from '../../native/records'

/** What each card of the launcher's settings works with. */
export interface SettingsEditor {
  settings: LauncherSettings
  save: (fields: Partial<LauncherSettings>) => void
  /** The action that puts these fields back to their defaults, once those are known. */
  reset: (...fields: (keyof LauncherSettings)[]) => (() => void) | undefined
}

export function settingsEditor(
  settings: LauncherSettings,
  save: SettingsEditor['save'],
  defaults: LauncherSettings | undefined,
): SettingsEditor {
  const reset: SettingsEditor['reset'] = (...fields) =>
    defaults && (() => save(Object.fromEntries(fields.map(field => [field, defaults[field]]))))
  return { settings, save, reset }
}

/** Everything but what the user has made or the launcher remembers by itself. */
export const resetAll = ({ selected_instance, instance_folders, last_version, ...rest }: LauncherSettings) => rest
