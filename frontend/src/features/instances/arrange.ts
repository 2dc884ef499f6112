import type { Instance, InstanceFolder } from '../../native/records'

export const allTags = (instances: Instance[]) => [...new Set(instances.flatMap(instance => instance.tags))].sort()

/** As the native side sorts them. The page does so at once when one is pinned or renamed, not once the next pack arrives. */
function compare(a: Instance, b: Instance) {
  const [first, second] = [a, b].map(({ name }) => name.toLowerCase()) as [string, string]
  return Number(b.pinned) - Number(a.pinned) || (first < second ? -1 : Number(first > second))
}

/** Deals the instances, all or those with a tag, to the sections of the view. */
export function arrange(instances: Instance[], folders: InstanceFolder[], tag: string | null) {
  const passing = instances.filter(({ tags }) => tag === null || tags.includes(tag))
  const own = passing.filter(instance => !instance.featured).sort(compare)
  const known = new Set(folders.map(folder => folder.id))
  return {
    featured: passing.filter(instance => instance.featured),
    unfiled: own.filter(({ folder_id }) => folder_id === null || !known.has(folder_id)),
    folders: folders.map(folder => ({ folder, instances: own.filter(instance => instance.folder_id === folder.id) })),
  }
}

/** The place that a dragged instance will take among those of another section. */
export function dropIndexFor(instances: Instance[], dragged: Instance) {
  const index = instances.findIndex(instance => compare(instance, dragged) >= 0)
  return index < 0 ? instances.length : index
}

export const newFolder = (name: string): InstanceFolder => ({
  id: crypto.randomUUID().slice(0, 12),
  name,
  color: null,
  collapsed: false,
})
