import type { Commands } from '../native/commands'
import { call } from '../native/transport'
import { showError } from './ui'
import { askAgain, changeKnown } from './useNative'

/**
 * Gives an item of a known list its star, or takes it. `isIt` finds it there, `named` tells the native side which it is.
 */
export async function toggleStar<T extends { starred: boolean }>(
  list: string,
  { starred }: T,
  isIt: (item: T) => boolean,
  named: Parameters<Commands['toggle_star']>[0],
) {
  const show = (items: T[]) => items.map(item => (isIt(item) ? { ...item, starred: !starred } : item))
  const make = async () => {
    if ((await call('toggle_star', named)) === starred) await call('toggle_star', named) // the list was old
  }
  await changeKnown(list, show, make).catch(error => {
    showError(error)
    return askAgain(list)
  })
}
