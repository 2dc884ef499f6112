import { failureOf } from '../native/errors'
import { say } from '../state/say'
import { Told } from '../state/work'
import { ask } from './ask'

/**
 * Removes what exists nowhere else. When something cannot go to the trash, the player is asked once whether to delete for
 * good; throws Told when they would rather keep it.
 */
export async function moveToTrash<T>(items: readonly T[], remove: (item: T, forGood: boolean) => Promise<unknown>) {
  let forGood = false
  for (const item of items) {
    try {
      await remove(item, forGood)
    } catch (error) {
      if (forGood || failureOf(error).code !== 'no-trash') throw error
      forGood = await ask({ title: say('ui.noTrashTitle'), text: say('ui.noTrash'), confirm: say('ui.deleteForGood'), danger: true })
      if (!forGood) throw new Told()
      await remove(item, forGood)
    }
  }
}
