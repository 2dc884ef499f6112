import { beforeEach, expect, test, vi } from 'vitest'
import { Told } from '../state/work'
import { ask } from './ask'
import { moveToTrash } from './moveToTrash'

vi.mock('./ask', () => ({ ask: vi.fn() }))

const removed: [string, boolean][] = []
/** There is no trash for some of them. */
const remove = async (name: string, forGood: boolean) => {
  if (name.startsWith('far') && !forGood) throw { message: 'no trash', code: 'no-trash' }
  removed.push([name, forGood])
}
beforeEach(() => void removed.splice(0))

test('what no trash takes is deleted for good once the player agrees', async () => {
  vi.mocked(ask).mockResolvedValueOnce(true)
  await moveToTrash(['near', 'far', 'farther'], remove)
  expect(removed).toEqual([['near', false], ['far', true], ['farther', true]])
})

test('without that it stays', async () => {
  vi.mocked(ask).mockResolvedValueOnce(false)
  await expect(moveToTrash(['far', 'near'], remove)).rejects.toBeInstanceOf(Told)
  expect(removed).toEqual([])
})
