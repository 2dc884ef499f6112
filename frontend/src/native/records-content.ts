import type { Instance } from './records'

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
interface FileFailure {
  path: string
  reason: string
}

interface StoppedInstallation {
  version: string
  failures: FileFailure[]
  can_go_on: boolean
  /** It was a repair. */
  force?: boolean
  /** It was to take back what the player has changed, too. */
  replace_players?: boolean
}
export interface ModpackStatus {
  name: string
  installed_version: string | null
  latest_version: string
  update_available: boolean
  complete: boolean
  /** Can be played as it is, though files may be missing. */
  playable: boolean
  failed: string[]
  failures: FileFailure[]
  /** An installation that waits for what the player decides. */
  stopped: StoppedInstallation | null
  /** What is missing is of the copy that the player shares. */
  shared_copy: boolean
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
  unsupported?: string[]
}
export interface PackDone {
  /** Also when it is gone again; something else when there never was one. */
  instance_id: string
  instance: Instance | null
  error: string | null
  error_code?: string
  cancelled: boolean
}
export interface ModpackDone {
  instance_id: string
  error: string | null
  error_code?: string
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
  /** A large picture of the project. */
  banner_url: string | null
}
export interface FilterCategory {
  id: string
  name: string
  icon: string | null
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
/** A newer version of something that the player added. */
export interface ContentUpdate {
  /** "modrinth:" or "curseforge:", and the project's id. */
  key: string
  version: string
  /** What the player has to download for it. */
  blocked: BlockedFile[]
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
  missing?: boolean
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
export interface ContentFailure {
  name: string
  reason: string
  code: string
}
export interface ContentUpdates {
  updates: ContentUpdate[]
  /** What could not be checked. */
  failed: ContentFailure[]
  /** The names of mods without a version for the instance's game and loader. */
  unavailable: string[]
}
export interface UpdateResult {
  updated: string[]
  /** What could not be checked or updated. */
  failed: ContentFailure[]
  unavailable: string[]
}
export interface ModInfo {
  title: string | null
  description: string | null
  icon_url: string | null
  version: string | null
}
export interface ProjectDetail {
  id: string
  title: string
  description: string
  body: string
  icon_url: string | null
  url: string | null
  downloads: number
  author: string
  /** The pictures on the project's page, the most important one first. */
  gallery: { url: string; title: string | null }[]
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
