import type { FlavorGroup } from '../../native/records'

/** A group that is one part of the pack, to have or not. */
export const isSwitch = ({ id, choices }: FlavorGroup) =>
  choices.length === 2 && [`${id}_on`, `${id}_off`].every(wanted => choices.some(choice => choice.id === wanted))

/** For each group the choice that the launcher suggests: what the player has, else the pack's own; else the first. */
export const startChoices = (groups: readonly FlavorGroup[]) =>
  groups.map(({ choices }) => (choices.find(choice => choice.default) ?? choices[0])?.id ?? '')

export const byName = <T extends { name: string }>(items: readonly T[]) =>
  [...items].sort((a, b) => a.name.toLowerCase().localeCompare(b.name.toLowerCase()))
