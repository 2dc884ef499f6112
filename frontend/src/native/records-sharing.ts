import type { NewsItem } from './records'

// Sharing and export
export interface SharePackParams {
  author: string | null
  description: string | null
  min_memory_mb: number | null
  max_memory_mb: number | null
  jvm_args: string[]
  news_url: string | null
  playercount_url: string | null
  news: NewsItem | null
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
  personal: string[]
  new_key: boolean
  newer: boolean
  share: PackShare | null
  /** Of what was published: chosen files whose names the pack needs for files of its own. */
  left_out: string[]
  cancelled: boolean
  /** The host has everything, and may still publish it. */
  unconfirmed: boolean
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
  /** All that the tree offered. With it, a saved configuration also exports mods that were added or updated since. */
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
/** Only the writing is counted: `total_bytes` is 0 until that begins. */
export interface ExportProgress {
  instance_id: string
  done_bytes: number
  total_bytes: number
  /** The mods that were to be optional, but whose files the pack has to carry: every player gets them. */
  not_optional: string[]
  /** Chosen files whose names the pack needs for files of its own. */
  left_out: string[]
  /** Left out as well, since they may be private. */
  in_doubt: string[]
}
/** What the choice for a pack means for a file. */
export type PackPart = 'included' | 'left_out' | 'in_doubt'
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
  part: PackPart
}
export interface ExportNode {
  rel_path: string
  name: string
  is_dir: boolean
  size: number
  default_selected: boolean
  part: PackPart
  children: ExportNode[]
}
export interface ExportTree {
  mods: ExportTreeMod[]
  files: ExportNode[]
  setup: ExportConfig
}
/** What the player changed of a setup since they last got its tree. */
export interface SetupChanges {
  /** Files, and folders of which nothing is left. */
  ticked: string[]
  unticked: string[]
  optional?: Record<string, OptionalSpec>
  flavor_groups?: FlavorGroupSpec[]
  flavor_assignments?: Record<string, readonly string[]>
  unsup?: boolean
  sign?: boolean
  sign_format?: string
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
  /** Most seeds do not fit a number of the page: `seed_text` is exact. */
  seed: number | null
  starred: boolean
  seed_text: string | null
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
  source?: string
  project_id?: string
  version_id?: string
  title?: string
  description?: string
  icon_url?: string
}
export interface ServerEntry {
  name: string
  ip: string
  icon?: string | null
  accept_textures?: number | null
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
