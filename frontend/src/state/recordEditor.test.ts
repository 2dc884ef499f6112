import { beforeEach, expect, test, vi } from 'vitest'
import { deferred } from '../../dev/stubNative'
import { RecordEditor } from './recordEditor'

interface Sample {
  name: string
  memory: number
  played: number
}
const stored: Sample = { name: 'A', memory: 1, played: 0 }

const show = vi.fn<(record: Sample) => void>()
const save = vi.fn<(changes: Partial<Sample>) => Promise<void>>()
const load = vi.fn<() => Promise<Sample>>()
const refused = vi.fn<(error: unknown) => void>()
const edit = () => new RecordEditor(stored, { show, save, load, refused })

beforeEach(() => {
  vi.resetAllMocks()
  vi.useFakeTimers()
  save.mockResolvedValue()
})

test('an edit shows and is sent at once; those that follow are sent together', async () => {
  const editor = edit()
  editor.patch({ memory: 2 })
  expect(show).toHaveBeenLastCalledWith({ ...stored, memory: 2 })
  await vi.advanceTimersByTimeAsync(0)
  expect(save).toHaveBeenCalledTimes(1)

  for (const memory of [3, 4, 5]) editor.patch({ memory })
  editor.patch({ name: 'B' })
  expect(show).toHaveBeenLastCalledWith({ name: 'B', memory: 5, played: 0 })
  await vi.advanceTimersByTimeAsync(200)
  expect(save).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(100)
  expect(save.mock.calls).toEqual([[{ memory: 2 }], [{ memory: 5, name: 'B' }]])
})

test('flush sends what waits and settles when it is saved', async () => {
  const editor = edit()
  editor.patch({ memory: 2 })
  await vi.advanceTimersByTimeAsync(1)
  editor.patch({ memory: 3 })
  await editor.flush()
  expect(save).toHaveBeenLastCalledWith({ memory: 3 })
  expect(await editor.flush()).toBe(true) // nothing left
  expect(save).toHaveBeenCalledTimes(2)
})

test('a refused edit is reported and undone, later ones are kept', async () => {
  const first = deferred<void>()
  save.mockReturnValueOnce(first.promise)
  load.mockResolvedValue({ ...stored, played: 60 })
  const editor = edit()
  editor.patch({ memory: -1 })
  await vi.advanceTimersByTimeAsync(0)
  editor.patch({ name: 'B' })
  first.reject('memory: out of range')
  expect(await editor.flush()).toBe(false)
  expect(refused.mock.calls).toEqual([['memory: out of range']])
  expect(save).toHaveBeenLastCalledWith({ name: 'B' })
  expect(editor.value).toEqual({ name: 'B', memory: 1, played: 60 })
})

test('a fresh copy lies below edits that are on their way', async () => {
  const saving = deferred<void>()
  save.mockReturnValueOnce(saving.promise)
  const editor = edit()
  editor.patch({ memory: 2 })
  await vi.advanceTimersByTimeAsync(0)
  editor.patch({ name: 'B' })
  editor.receive({ name: 'old', memory: 1, played: 99 })
  expect(editor.value).toEqual({ name: 'B', memory: 2, played: 99 })
  saving.resolve()
  await editor.flush()
  expect(editor.value).toEqual({ name: 'B', memory: 2, played: 99 })
})
