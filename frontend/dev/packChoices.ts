// What the core makes of choices for packs, for the page alone: it does not know files again under other names.
import type { ExportConfig, ExportNode, ExportSelection, ExportTree, ExportTreeMod, PackPart, SetupChanges } from '../src/native/records'

const usualFolders = ['mods', 'kubejs', 'scripts', 'shaderpacks', 'resourcepacks', 'defaultconfigs']
const topOf = (path: string) => path.slice(0, path.indexOf('/') + 1).slice(0, -1)
/** "a" and "a/b" of "a/b/c". */
const foldersOf = (path: string) => path.split('/').slice(0, -1).map((_, end, names) => names.slice(0, end + 1).join('/'))

export const usualSelection = (): ExportSelection => ({ mods: [], files: usualFolders, known_mods: [], optional: {}, flavor_groups: [], flavor_assignments: {} })

export const setupOf = (fields: Partial<ExportConfig> = {}): ExportConfig => ({
  id: '',
  name: 'Castle',
  format: 'packwiz',
  pack_name: 'Castle',
  author: '',
  version: '1.0.0',
  selection: usualSelection(),
  created_at: 1,
  unsup: false,
  sign: false,
  sign_format: '',
  ...fields,
})

/** The files of an instance, and the setups that choose among them. */
export class PackChoices {
  setups: ExportConfig[] = []
  /** Left out of the shared pack, whatever another setup takes. */
  private kept = new Set<string>()
  /** Files that may be private. */
  doubtful = new Set<string>()

  constructor(
    public mods: ExportTreeMod[],
    /** All others, with their sizes. */
    public files: Map<string, number>,
  ) {}

  /** Whether a setup speaks of the file at all. */
  private concerns = ({ files }: ExportSelection, path: string) =>
    this.mods.some(mod => mod.path === path) || [path, ...foldersOf(path)].some(place => usualFolders.includes(place) || files.includes(place))

  find = (id: string | null | undefined) => this.setups.find(setup => setup.id === id)

  partOf({ mods, files, known_mods }: ExportSelection, path: string): PackPart {
    if (mods.includes(path) || files.includes(path)) return 'included'
    if (known_mods.includes(path) || this.kept.has(path)) return 'left_out'
    const isTaken = this.mods.some(mod => mod.path === path) || foldersOf(path).some(folder => files.includes(folder))
    return !isTaken ? 'left_out' : this.doubtful.has(path) ? 'in_doubt' : 'included'
  }

  /** What goes out by a choice. What is only in doubt does not. */
  taken = (selection: ExportSelection, part: PackPart = 'included') =>
    [...this.mods.map(mod => mod.path), ...this.files.keys()].filter(path => this.partOf(selection, path) === part).sort()

  tree(setup: ExportConfig): ExportTree {
    const folders = new Map<string, ExportNode[]>([['', []]])
    const add = (path: string, size: number, part: PackPart, isFolder: boolean) => {
      const folder = foldersOf(path).at(-1) ?? ''
      if (!folders.has(folder)) add(folder, 0, 'left_out', true)
      const children: ExportNode[] = []
      if (isFolder) folders.set(path, children)
      const name = path.slice(path.lastIndexOf('/') + 1)
      folders.get(folder)!.push({ rel_path: path, name, is_dir: isFolder, size, default_selected: usualFolders.includes(topOf(path)), part, children })
    }
    for (const path of [...this.files.keys()].sort()) add(path, this.files.get(path)!, this.partOf(setup.selection, path), false)
    const complete = (node: ExportNode): ExportNode => {
      if (!node.is_dir) return node
      const children = node.children.map(complete)
      const part = children.findLast(child => child.part !== 'left_out')?.part ?? 'left_out'
      return { ...node, children, part, size: children.reduce((sum, child) => sum + child.size, 0) }
    }
    return { mods: this.mods.map(mod => ({ ...mod, part: this.partOf(setup.selection, mod.path) })), files: folders.get('')!.map(complete), setup }
  }

  changed(setup: ExportConfig, { ticked, unticked, unsup, sign, sign_format, ...others }: SetupChanges): ExportConfig {
    const before = { ...setup.selection, files: [...setup.selection.files, ...ticked] }
    const [mods, files, known] = [new Set(before.mods), new Set(before.files), new Set(before.known_mods)]
    for (const path of [...this.mods.map(mod => mod.path), ...this.files.keys()]) {
      if (!this.concerns(before, path)) continue
      const part = this.partOf(before, path)
      const isMod = this.mods.some(mod => mod.path === path)
      if (part === 'left_out' || unticked.includes(path)) known.add(path)
      else if (part === 'included' && isMod) mods.add(path)
      else if (before.files.includes(path) && usualFolders.includes(topOf(path))) files.add(topOf(path))
    }
    for (const path of unticked) for (const list of [mods, files]) list.delete(path)
    const selection = { ...before, ...others, mods: [...mods], files: [...files], known_mods: [...known] } as ExportSelection
    return { ...setup, selection, unsup: unsup ?? setup.unsup, sign: sign ?? setup.sign, sign_format: sign_format ?? setup.sign_format }
  }

  /** Saves changes of the setup with this id, which is that of the shared pack. */
  changeShared(id: string, changes: SetupChanges): ExportTree {
    const stored = this.find(id) ?? setupOf({ id, unsup: true })
    if (Object.keys(changes).length === 2 && changes.ticked.length + changes.unticked.length === 0) return this.tree(stored)
    const setup = this.save(this.changed(stored, changes))
    for (const path of changes.ticked) for (const list of [this.kept, this.doubtful]) list.delete(path)
    for (const path of this.taken(setup.selection, 'left_out')) if (this.concerns(setup.selection, path)) this.kept.add(path)
    return this.tree(setup)
  }

  save(setup: ExportConfig) {
    const saved = { ...setup, id: setup.id || `export-${this.setups.length + 1}` }
    this.setups = this.find(saved.id) ? this.setups.map(one => (one.id === saved.id ? saved : one)) : [...this.setups, saved]
    return saved
  }
}
