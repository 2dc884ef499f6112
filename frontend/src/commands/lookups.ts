// How commands find what their words name, and what they refuse as the buttons for the same thing do.
import type { Account, Instance, QuickPlay } from '../native/records'
import { activeAccount, useAccounts } from '../state/accounts'
import { findInstance, shownInstances, useInstances } from '../state/instances'
import { isInUse, useOperations } from '../state/operations'
import type { CommandContext } from './context'
import { quoted, unquoted, type Argument, type Suggestion } from './grammar'

const plain = (text: string) => text.trim().toLowerCase().replaceAll('"', "'").replace(/\s+/g, ' ')

/** A kind of thing that has a name, which others may have too, and mostly something of its own to tell it by. */
export interface Kind<T> {
  what: string
  name: (item: T) => string
  id?: (item: T) => string
}

/**
 * The item with that name, else the one with that id, else the one whose name begins with the text, else the one that
 * has it anywhere. A command may delete what it finds: it must be the only one. Among items of one name the id decides.
 */
export function findByName<T>({ what, name, id }: Kind<T>, items: readonly T[], text: string): T {
  const typed = text.trim()
  const wanted = plain(text)
  const fits = [
    (item: T) => name(item) === typed,
    (item: T) => plain(name(item)) === wanted,
    (item: T) => id !== undefined && plain(id(item)) === wanted,
    (item: T) => plain(name(item)).startsWith(wanted),
    (item: T) => plain(name(item)).includes(wanted),
  ]
  for (const fit of wanted === '' ? [] : fits) {
    const found = items.filter(fit)
    if (found.length === 0) continue
    const [meant, ...others] = found.length === 1 ? found : found.filter(item => id?.(item) === typed)
    if (meant && others.length === 0) return meant
    const names = new Set(found.map(item => plain(name(item)))).size
    if (names === 1 && !id) throw new Error(`Several ${what}s are called "${name(found[0]!)}". Choose one in their list.`)
    const some = found.slice(0, 5).map(names < found.length && id ? id : name)
    throw new Error(`Ambiguous ${what} "${text}" - be more specific: ${some.join(', ')}`)
  }
  throw new Error(`No ${what} matching "${text}".`)
}

/** Each by its name, or by its id where the name leads to another one or to several. Nothing may lead to another one. */
export function suggest<T>(kind: Kind<T>, items: readonly T[], hint: (item: T) => string): Suggestion[] {
  const leadsTo = (item: T, text: string) => {
    try {
      return findByName(kind, items, unquoted(text)) === item
    } catch {
      return false
    }
  }
  return items.flatMap(item => {
    const texts = [kind.name(item), ...(kind.id ? [kind.id(item)] : [])].map(quoted)
    const value = texts.find(text => leadsTo(item, text)) ?? (kind.id ? undefined : texts[0])
    return value === undefined ? [] : [{ value, label: kind.name(item), hint: hint(item) }]
  })
}

export const options = (values: readonly string[]) => () => values.map(value => ({ value }))

const instanceKind: Kind<Instance> = { what: 'instance', name: ({ name }) => name, id: ({ id }) => id }

export const suggestInstances = () => suggest(instanceKind, shownInstances(), ({ id }) => id)

export const instanceArgument: Argument = {
  name: 'instance',
  required: true,
  description: 'instance name or id',
  suggest: suggestInstances,
}

export const resolveInstance = (text: string) => findByName(instanceKind, useInstances.getState().instances, text)

export function selectedInstance() {
  const instance = findInstance(useInstances.getState().selectedId)
  if (!instance) throw new Error('No instance selected.')
  return instance
}

/** Refuses what has to wait for the instance's game, or for what else is done to it. */
export function requireIdle({ id, name }: Instance) {
  const operations = useOperations.getState()
  if (operations.running.has(id)) throw new Error(`${name} is running.`)
  if (isInUse(operations, id)) throw new Error(`${name} is being worked on. Try again when that is done.`)
}

export function play(context: CommandContext, instance: Instance, target: QuickPlay | null) {
  if (useAccounts.getState().accounts.accounts.length === 0) throw new Error('Add an account before playing.')
  requireIdle(instance)
  context.play(instance, target)
}

export function microsoftAccount(): Account {
  const account = activeAccount(useAccounts.getState().accounts)
  if (!account) throw new Error('No account signed in.')
  if (account.kind !== 'microsoft') throw new Error('Skins require a Microsoft account.')
  return account
}
