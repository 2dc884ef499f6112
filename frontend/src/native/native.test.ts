import { expect, test } from 'vitest'
import { stubNative } from '../../dev/stubNative'
import { explain } from '../i18n/explain'
import { failureOf } from './errors'
import { fileSrc, formatBytes } from './files'
import { avatarUrl } from './links'
import { runPool } from './runPool'
import { call } from './transport'

test.each([
  [undefined, '0 B'],
  [0.5, '0 B'],
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1536, '1.5 KB'],
  [1024 ** 5, '1024.0 TB'],
])('%s bytes read %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text))

test('addresses', () => {
  expect(fileSrc('/home/a b/50%#1?.png')).toBe('/local/home/a%20b/50%25%231%3F.png')
  expect(avatarUrl('123e4567-e89b-12d3-a456-426614174000')).toMatch(/\/avatar\/123e4567e89b12d3a456426614174000\/64$/)
})

test('a pool keeps to its limit, does everything once and reports a failure', async () => {
  const done: number[] = []
  let active = 0
  let most = 0
  const work = async (item: number) => {
    most = Math.max(most, ++active)
    await Promise.resolve()
    active--
    done.push(item)
    if (item === 7) throw 'seven'
  }
  await runPool([1, 2, 3, 4, 5], 2, work)
  expect(done.sort()).toEqual([1, 2, 3, 4, 5])
  expect(most).toBe(2)
  await expect(runPool([7, 8], 1, work)).rejects.toBe('seven')
})

test('an error is explained by its code, whatever its text', async () => {
  const refuse = (message: string, code?: string) => () => Promise.reject({ message, code })
  const native = stubNative({ clear_cache: refuse('modpack error: ENOSPC', 'disk-full') })
  const failure = () => call('clear_cache').then(() => ({ message: '' }), failureOf)
  expect((await failure()).message).toBe('ENOSPC')
  expect(explain(await failure())).toBe('page.error.diskFull')
  native.answers.clear_cache = refuse('No space left on device')
  expect(explain(await failure())).toBeUndefined()
})
