import type { FlavorGroupSpec } from '../../native/records'

/** For each mod that comes with certain choices only: their ids. */
export type Assignments = Readonly<Record<string, readonly string[]>>
export type Choice = FlavorGroupSpec['choices'][number]

/** The id, or the first free one after it. */
function free(id: string, taken: ReadonlySet<string>) {
  if (!taken.has(id)) return id
  for (let number = 2; ; number++) if (!taken.has(`${id}_${number}`)) return `${id}_${number}`
}

const choiceIds = (groups: readonly FlavorGroupSpec[]) => new Set(groups.flatMap(group => group.choices.map(({ id }) => id)))

const newChoice = (taken: ReadonlySet<string>, isDefault: boolean): Choice => ({
  id: free('choice', taken),
  name: '',
  description: '',
  default: isDefault,
})

/** Adds a group of two choices, the least that there is to choose from. */
export function addGroup(groups: readonly FlavorGroupSpec[]): FlavorGroupSpec[] {
  const id = free(`group_${groups.length + 1}`, new Set(groups.map(group => group.id)))
  const taken = choiceIds(groups)
  const first = newChoice(taken, true)
  const choices = [first, newChoice(taken.add(first.id), false)]
  return [...groups, { id, name: '', description: '', side: 'both', choices }]
}

export const addChoice = (group: FlavorGroupSpec, groups: readonly FlavorGroupSpec[]): FlavorGroupSpec => ({
  ...group,
  choices: [...group.choices, newChoice(choiceIds(groups), false)],
})

/** Drops what belongs to choices that are gone. */
export function cleaned(assignments: Assignments, groups: readonly FlavorGroupSpec[]): Assignments {
  const present = choiceIds(groups)
  const rest = Object.entries(assignments).map(([path, ids]) => [path, ids.filter(id => present.has(id))] as const)
  return Object.fromEntries(rest.filter(([, ids]) => ids.length > 0))
}

const idFrom = (name: string) => name.toLowerCase().replace(/[^a-z0-9]+/g, '_').replace(/^_|_$/g, '')

/** The groups as a pack has them, with ids that come from their names, and what is assigned to them. */
export function published(groups: readonly FlavorGroupSpec[], assignments: Assignments) {
  const groupIds = new Set<string>()
  const newIds = new Map<string, string>()
  const takenChoices = new Set<string>()
  const flavor_groups = groups.map((group, at) => {
    const id = free(idFrom(group.name) || `group_${at + 1}`, groupIds)
    groupIds.add(id)
    const choices = group.choices.map((choice, at) => {
      const choiceId = free(idFrom(choice.name) || `${id}_${at + 1}`, takenChoices)
      takenChoices.add(choiceId)
      newIds.set(choice.id, choiceId)
      return { ...choice, id: choiceId }
    })
    return { ...group, id, choices }
  })
  const assigned = Object.entries(cleaned(assignments, groups))
  const flavor_assignments = Object.fromEntries(assigned.map(([path, ids]) => [path, ids.map(id => newIds.get(id)!)]))
  return { flavor_groups, flavor_assignments }
}
