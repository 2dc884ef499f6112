import type { Instance, LauncherSettings } from '../../native/records'

/** What each card of the instance's settings works with. */
export interface CardProps {
  instance: Instance
  settings: LauncherSettings
  /** Answers whether it was saved. */
  onSaveInstance: (fields: Partial<Instance>) => Promise<boolean>
}
