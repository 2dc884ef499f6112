import type { Instance, InstanceFolder } from '../../native/records'

export const allTags = (instances: Instance[]) => [...new Set(instances.flatMap(instance => instance.tags))].sort()

const pinnedFirst = (instances: Instance[]) => [
  ...instances.filter(instance => instance.pinned),
  ...instances.filter(instance => !instance.pinned),
]

/** Deals the instances, all or those with a tag, to the sections of the view. The list comes sorted by name. */
export function arrange(instances: Instance[], folders: InstanceFolder[], tag: string | null) {
  const passing = instances.filter(({ tags }) => tag === null || tags.includes(tag))
  const own = pinnedFirst(passing.filter(instance => !instance.featured))
  const known = new Set(folders.map(folder => folder.id))
  return {
    featured: passing.filter(instance => instance.featured),
    unfiled: own.filter(({ folder_id }) => folder_id === null || !known.has(folder_id)),
    folders: folders.map(folder => ({ folder, instances: own.filter(instance => instance.folder_id === folder.id) })),
  }
}

/** The place that a dragged instance will take among those of another section. */
export function dropIndexFor(instances: Instance[], dragged: Instance) {
  const before = (other: Instance) =>
    other.pinned === dragged.pinned
      ? other.name.toLocaleLowerCase().localeCompare(dragged.name.toLocaleLowerCase()) < 0
      : other.pinned
  const index = instances.findIndex(instance => !before(instance))
  return index < 0 ? instances.length : index
}

export const newFolder = (name: string): InstanceFolder => ({
  id: crypto.randomUUID().slice(0, 12),
  name,
  color: null,
  collapsed: false,
})
