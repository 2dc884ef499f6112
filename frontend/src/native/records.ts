// The records that cross between the page and the native side, with their keys as they travel.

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
  optional_mods: string[]
  /** null: never chosen, so the page asks before a launch. */
  unsup_flavors: string[] | null
  unsup_public_key: string | null
  pinned_settings: string[] | null
  account_override: string | null
  auto_join: QuickPlay | null
  share: PackShare | null
  shared_by: string | null
}

export interface InstanceFolder {
  id: string
  name: string
  color: string | null
  collapsed: boolean
}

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
export interface AccountStore {
  accounts: Account[]
  selected: string | null
}
export type AuthEvent =
  | { phase: 'code'; user_code: string; verification_uri: string; message: string }
  | { phase: 'done'; store: AccountStore }
  | { phase: 'error'; message: string }

export type LaunchStage =
  | 'resolving'
  | 'checking_updates'
  | 'syncing_modpack'
  | 'loading_version'
  | 'downloading'
  | 'preparing_jvm'
  | 'installing_loader'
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
  needs_relogin: boolean
  cancelled: boolean
}

// Application shell
export interface PendingStartup {
  open: string | null
  command: string | null
}
export interface CliStatus {
  installed: boolean
  path: string | null
}
export interface MenuCommand {
  id: string
  label: string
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
}

// Modpacks
export interface FeaturedPack {
  id: string
  name: string
  pack_url: string
  icon: string | null
  banner: string | null
  logo: string | null
  server: { name: string; ip: string } | null
  modrinth_server_id: string | null
  news_url: string | null
  playercount_url: string | null
  locked_default: boolean
  mc_version: string
  loader: string
  loader_version: string
  unsup: boolean
  unsup_public_key: string | null
  modrinth_ids: string[]
  curseforge_ids: string[]
}
export interface PackwizShare {
  pack_url: string
  name: string | null
  description: string | null
  unsup: boolean
  shared_by: string | null
  icon: string | null
  banner: string | null
  signing_key: string | null
  news_url: string | null
  playercount_url: string | null
  min_memory_mb: number | null
  max_memory_mb: number | null
  jvm_args: string[] | null
}
export interface PackInstallMeta {
  icon: string | null
  banner: string | null
  description: string | null
  newsUrl: string | null
  playercountUrl: string | null
  minMemoryMb: number | null
  maxMemoryMb: number | null
  jvmArgs: string[] | null
  sharedBy: string | null
}
export interface PackFileKind {
  kind: string
  source: string | null
  unsup: boolean
}
export interface PackBranch {
  name: string
  pack_url: string
}
export interface ModpackStatus {
  name: string
  installed_version: string | null
  latest_version: string
  update_available: boolean
  complete: boolean
  failed: string[]
  failures: { path: string; reason: string }[]
  minecraft_version: string | null
  neoforge_version: string | null
}
export interface OptionalComponent {
  id: string
  name: string
  description: string | null
  default: boolean
  side: string
  category: string
}
export interface FlavorChoice {
  id: string
  name: string
  description: string | null
  default: boolean
}
export interface FlavorGroup {
  id: string
  name: string
  description: string | null
  side: string
  choices: FlavorChoice[]
}
export interface BlockedFile {
  id: string
  project_id: string
  file_id: string
  filename: string
  name: string
  url: string
  required: boolean
  sha1: string | null
}
export interface Preflight {
  optional: OptionalComponent[]
  blocked: BlockedFile[]
}
export interface PreflightProgress {
  stage: string
  current: number | null
  total: number | null
}
export interface ManualWant {
  filename: string
  sha1: string | null
}
export interface ImportCandidate {
  source: string
  key: string
  name: string
  minecraft: string
  loader: string
  loader_version: string | null
  group: string | null
  icon: string | null
  path: string
  notes: string | null
  pack_provider: string | null
  pack_id: string | null
  pack_version: string | null
}
export interface PackDone {
  instance: Instance | null
  error: string | null
  cancelled: boolean
}
export interface ModpackDone {
  instance_id: string
  error: string | null
  cancelled: boolean
}

// Content
export interface SearchFilters {
  categories: string[]
  sort: string | null
  gameVersions: string[]
  loaders: string[]
  environment: string | null
  openSource: boolean
  license: string | null
  updatedAfter: number | null
  createdAfter: number | null
  allowAnyVersion: boolean
  allowAnyLoader: boolean
}
export interface SearchHit {
  project_id: string
  slug: string
  title: string
  description: string
  icon_url: string | null
  downloads: number
  author: string
  project_type: string
  versions: string[]
  source: string
  categories: string[]
  date_modified: string | null
  follows: number
}
export interface FilterCategory {
  id: string
  name: string
  icon: string
}
export interface FilterOptions {
  categories: FilterCategory[]
  licenses: FilterCategory[]
  gameVersions: string[]
  loaders: string[]
  sorts: string[]
  supportsEnvironment: boolean
  supportsAdvancedFacets: boolean
}
export interface ContentVersion {
  version_id: string
  version_number: string
  game_versions: string[]
  loaders: string[]
}
export interface InstalledMod {
  name: string
  filename: string
  path: string
  side: string
  category: string
  enabled: boolean
  managed: boolean
  source: string
  project_id: string | null
  version_id: string | null
  version: string | null
  title: string | null
  description: string | null
  icon_url: string | null
}
export interface InstallResult {
  item: InstalledMod
  dependencies: string[]
}
export interface ModInfo {
  source: string
  title: string | null
  description: string | null
  icon_url: string | null
  version: string | null
}
export interface ProjectDetail {
  source: string
  id: string
  title: string
  description: string
  body: string
  icon_url: string | null
  url: string | null
  downloads: number
  author: string
}

// Skins
export interface SavedSkin {
  id: string
  name: string
  file: string
  model: string
  cape_id: string | null
}
export interface SkinLibraryView {
  skins: SavedSkin[]
  selected: string | null
}
export interface SkinProfile {
  id: string
  name: string
  skin_url: string | null
  model: string
  capes: { id: string; name: string; url: string; active: boolean }[]
}

// Sharing and export
export interface SharePackParams {
  author: string | null
  description: string | null
  min_memory_mb: number | null
  max_memory_mb: number | null
  jvm_args: string[]
  news_url: string | null
  playercount_url: string | null
  news: NewsItem
}
export interface PackShare {
  repo_owner: string
  repo_name: string
  repo_url: string
  branch: string
  pack_url: string
  config_id: string
  created_at: string
  last_published: string | null
  published_version: string | null
  published_index_hash: string | null
  published_signature: string | null
  incomplete: boolean
  provider: 'github' | 'gitlab'
  params: SharePackParams
  published_params: SharePackParams
}
export interface PublishResult {
  needs_confirm: boolean
  embedded: string[]
  share: PackShare | null
}
export interface PublishProgress {
  stage: string
  file: string
  done_bytes: number
  total_bytes: number
}
export interface ShareRepoInfo {
  size_kb: number
  pushed_at: string | null
  html_url: string
  default_branch: string
  private: boolean
  stargazers: number
  forks: number
  file_count: number
}
export interface ShareDiffEntry {
  path: string
  status: string
}
export interface OptionalSpec {
  description: string
  default: boolean
}
export interface FlavorGroupSpec {
  id: string
  name: string
  description: string
  side: string
  choices: { id: string; name: string; description: string; default: boolean }[]
}
export interface ExportSelection {
  mods: string[]
  files: string[]
  known_mods: string[]
  optional: Record<string, OptionalSpec>
  flavor_groups: FlavorGroupSpec[]
  flavor_assignments: Record<string, string[]>
}
export interface ExportMeta {
  name: string
  version: string
  author: string
  mc_version: string
  loader: string
  loader_version: string | null
}
export interface ExportConfig {
  id: string
  name: string
  format: string
  pack_name: string
  author: string
  version: string
  selection: ExportSelection
  created_at: number
  unsup: boolean
  sign: boolean
  sign_format: string
}
export interface ExportTreeMod {
  path: string
  name: string
  filename: string
  category: string
  side: string
  source: string
  project_id: string | null
  version_id: string | null
  enabled: boolean
}
export interface ExportNode {
  rel_path: string
  name: string
  is_dir: boolean
  size: number
  default_selected: boolean
  children: ExportNode[]
}
export interface ExportTree {
  mods: ExportTreeMod[]
  files: ExportNode[]
}

// Worlds, servers and screenshots
export interface WorldInfo {
  folder: string
  name: string
  icon: boolean
  last_played: number
  game_mode: number
  difficulty: number
  hardcore: boolean
  version_name: string | null
  size_bytes: number
  datapack_count: number
  seed: number
  starred: boolean
}
export interface WorldBackup {
  filename: string
  size_bytes: number
  modified: number
}
export interface DatapackInfo {
  filename: string
  name: string
  enabled: boolean
  is_dir: boolean
  size_bytes: number
  source: string | null
  project_id: string | null
  version_id: string | null
  title: string | null
  description: string | null
  icon_url: string | null
}
export interface ServerEntry {
  name: string
  ip: string
  icon: string | null
  accept_textures: number | null
  featured: boolean
  starred: boolean
}
export interface ServerStatus {
  online: boolean
  motd: string
  version: string | null
  players_online: number
  players_max: number
  favicon: string | null
  ping_ms: number
  error: string | null
}
export interface PlayerGroup {
  online: boolean
  players_online: number
  players_max: number
}
export interface PlayerCounts {
  main: PlayerGroup
  queue: PlayerGroup
  timestamp: string | null
}
export interface Screenshot {
  instance: string
  name: string
  path: string
  size: number
  modified: number
  starred: boolean
}
