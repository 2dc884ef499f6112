import type { Instance, LauncherSettings, LaunchProgress, ModpackStatus, QuickPlay } from '../../native/records'

/** What the play view and its parts work with. */
export interface PlayViewProps {
  instance: Instance
  /** A launch that has not started yet, or a pack operation. */
  busy: boolean
  running: boolean
  /** The game was told to stop and still runs. */
  stopping: boolean
  progress: LaunchProgress | null
  /** What is known of the instance's pack. */
  packStatus: ModpackStatus | null
  /** Whether there is an account. */
  canPlay: boolean
  settings: LauncherSettings
  /** The name of the account that this instance always plays with, where that account exists. */
  overrideAccount: string | null
  onPlay: (quickPlay: QuickPlay | null) => void
  onStop: () => void
  onCancel: () => void
  onSignIn: () => void
  onSaveInstance: (fields: Partial<Instance>) => void
  onOpenSettings: () => void
  /** Friends do not have the latest changes of this shared instance. */
  sharePending: boolean
  /** Opens what there is to do about sharing. */
  onShare: () => void
  /** Moves to a version of the pack, by its id, or checks the present one. */
  onUpdatePack: (versionId: string | null) => void
  /** Fetches what is missing of the pack. */
  onRetryPack: () => void
  /** Goes on without the files that stopped the pack's update. */
  onGoOnWithout: () => void
}
