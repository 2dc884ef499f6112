// The records that cross between the page and the native side, with their keys as they travel.

import type { PackShare } from './records-sharing'

export type * from './records-content'
export type * from './records-sharing'

export type PageLoader = 'vanilla' | 'fabric' | 'quilt' | 'forge' | 'neoforge'
export type LoaderKind = 'vanilla' | 'fabric' | 'quilt' | 'forge' | 'neo_forge'
export type LoaderVersion = { channel: 'stable' } | { channel: 'unstable' } | { channel: 'exact'; value: string }
export type JavaPolicy = 'auto' | 'system' | 'custom'
export type QuickPlay = { kind: 'world'; folder: string } | { kind: 'server'; ip: string }

export type PackSource =
  | { kind: 'none' }
  | { kind: 'packwiz'; url: string; unsup: boolean }
  | { kind: 'modrinth'; project_id: string | null; version_id: string }
  | { kind: 'curseforge'; project_id: string; file_id: string }

export interface Instance {
  id: string
  name: string
  minecraft_version: string
  loader: LoaderKind
  loader_version: LoaderVersion
  /** For this and the other overrides down to `post_exit_command`, null means that the launcher's setting applies. */
  max_memory_mb: number | null
  min_memory_mb: number | null
  java_path: string | null
  java_policy: JavaPolicy | null
  extra_jvm_args: string[]
  resolution: [number, number] | null
  pre_launch_command: string | null
  post_exit_command: string | null
  pack: PackSource
  featured: boolean
  pinned: boolean
  /** An icon value: "builtin:" and a glyph, a web address, a local path or a "data:" address. */
  icon: string | null
  banner: string | null
  logo: string | null
  modpack_locked: boolean
  news_url: string | null
  playercount_url: string | null
  show_news: boolean
  show_playercount: boolean
  created_at: string
  last_played: string | null
  playtime_seconds: number
  notes: string | null
  tags: string[]
  folder_id: string | null
  /** null: never chosen, so the pack decides. */
  optional_mods: string[] | null
  /** null: never chosen, so the page asks before a launch. */
  unsup_flavors: string[] | null
  unsup_public_key: string | null
  pinned_settings: string[] | null
  account_override: string | null
  auto_join: QuickPlay | null
  share: PackShare | null
  shared_by: string | null
  /** The host may have all of a newer publication than the last one, and publish it. */
  unconfirmed_share?: boolean
}

export interface InstanceFolder {
  id: string
  name: string
  color: string | null
  collapsed: boolean
}

/** What was changed of a record; the rest stays as it is. */
export type InstanceChanges = Partial<Instance>
export type SettingsChanges = Partial<LauncherSettings>

export interface LauncherSettings {
  default_max_memory_mb: number
  default_min_memory_mb: number
  java_policy: JavaPolicy
  java_path: string | null
  theme: string
  accent_color: string | null
  reduce_motion: boolean
  high_contrast: boolean
  close_to_tray: boolean
  locale: string
  pseudo_localize: boolean
  record_playtime: boolean
  show_playtime: boolean
  playtime_in_hours: boolean
  discord_rpc: boolean
  show_featured: boolean
  auto_update: boolean
  dev_mode: boolean
  launch_behavior: 'keep' | 'hide' | 'quit'
  console_on_launch: boolean
  console_on_crash: boolean
  console_on_quit: boolean
  default_resolution: [number, number] | null
  start_minimized: boolean
  pre_launch_command: string | null
  post_exit_command: string | null
  curseforge_api_key: string | null
  download_concurrency: number
  manual_download_folders: string[]
  selected_instance: string | null
  instance_folders: InstanceFolder[]
  last_version: string | null
}

export interface Account {
  id: string
  username: string
  uuid: string
  kind: 'offline' | 'microsoft'
}
export type AccountStatus = 'ok' | 'needs_relogin' | 'offline'
export interface AccountStore {
  accounts: Account[]
  selected: string | null
}
export type AuthEvent =
  | { phase: 'code'; user_code: string; verification_uri: string; message: string }
  | { phase: 'done'; store: AccountStore }
  | { phase: 'error'; message: string; code?: string }

export type LaunchStage =
  | 'resolving'
  | 'checking_updates'
  | 'syncing_modpack'
  | 'loading_version'
  | 'downloading'
  | 'preparing_jvm'
  | 'installing_loader'
  | 'awaiting_content'
  | 'launching'
  | 'running'
export interface LaunchProgress {
  instance_id: string
  stage: LaunchStage
  message: string
  current: number | null
  total: number | null
}
export interface ExitInfo {
  instance_id: string
  code: number | null
  error: string | null
  error_code?: string
  needs_relogin: boolean
  cancelled: boolean
}

// Application shell
export interface Closing {
  id: number
  /** What that would cut short, by the native side's names for it. */
  work: string[]
  restarts: boolean
}
export interface PendingStartup {
  open: string | null
  command: string | null
}
export interface CliStatus {
  installed: boolean
  path: string | null
}
export interface UpdateInfo {
  available: boolean
  version: string
  current_version: string
  notes: string | null
}
export interface JavaInstall {
  path: string
  major: number | null
  version: string | null
  kind: 'bundled' | 'system' | 'custom'
  label: string
}
export interface JavaInfo {
  system: JavaInstall | null
  runtimes: JavaInstall[]
  required_major: number
  policy: JavaPolicy
  custom_path: string | null
}
export interface McVersion {
  id: string
  kind: string
}
export interface LoaderVersionInfo {
  version: string
  stable: boolean
}
export interface NewsItem {
  title: string
  body: string
}
export interface LogTail {
  content: string
  offset: number
  reset: boolean
}
export interface LogUpload {
  id: string
  url: string
  raw: string
  /** Only the end of the log was sent. */
  shortened: boolean
}
