import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import type { LogTail } from '../../native/records'
import { showPage } from '../../../dev/testPage'
import { levelOf, LogSearch, LogText } from './log'
import { LogViewer } from './LogViewer'
import { useLog } from './useLog'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test.each([
  ['[12:00:00] [Render thread/INFO]: java.lang.Exception: none', 'info'],
  ['[12:00:00] [main/warn] old style', 'warn'],
  ['[12:00:00] [main/FATAL]: no', 'error'],
  ['[12:00:00] [Worker-1/TRACE]: x', 'debug'],
  ['java.lang.IllegalStateException: no', 'error'],
  ['Caused by: java.lang.Error', 'error'],
  ['\tat net.example.Main.main(Main.java:3)', 'error'],
  ['  ... 12 more', 'error'],
  ['look at this', 'default'],
  ['ExceptionHandler ready', 'default'],
])('%s', (line, level) => expect(levelOf(line)).toBe(level))

test('a log grows by whole and by half lines, and starts over with a new file', () => {
  const log = new LogText()
  const read = (content: string, reset = false) => {
    log.append({ content, reset, offset: 0 })
    return [...log.lines, log.partial].join('|')
  }
  expect(read('one\ntw')).toBe('one|tw')
  expect(read('o')).toBe('one|two')
  expect(read('\n\nthree\n')).toBe('one|two||three|')
  expect(read('new', true)).toBe('new')

  read('x'.repeat(25_000), true)
  read('y\nz')
  expect(log.lines.map(line => line.length)).toEqual([10_000, 10_000, 5_001])
  expect(log.partial).toBe('z')
})

test('a search finds the lines that come later, and those of a new file alone', () => {
  const log = new LogText()
  const search = new LogSearch('WORLD')
  const find = (content: string, reset = false) => {
    log.append({ content, reset, offset: 0 })
    do search.advance(log.lines, 1)
    while (!search.ended)
    return search.found.length
  }
  expect(find('hello world\n'.repeat(3000) + 'other\n')).toBe(3000)
  expect(find('a World\n')).toBe(3001)
  expect(find('world\nother\n', true)).toBe(1)
})

test('a late answer does not show under another instance', async () => {
  const late = deferred<LogTail>()
  const end = { content: '', offset: 5, reset: false }
  stubNative({
    tail_log: ({ instanceId, offset }) =>
      instanceId === 'a' ? late.promise : offset ? end : { ...end, content: 'of b\n' },
  })
  const Log = ({ id }: { id: string }) => useLog(id, false)?.lines.join()
  const place = document.createElement('div')
  const root = createRoot(place)
  await act(async () => root.render(<Log id="a" />))
  await act(async () => root.render(<Log id="b" />))
  await vi.waitFor(() => expect(place.textContent).toBe('of b'))
  await act(async () => late.resolve({ content: 'of a\n', offset: 5, reset: false }))
  expect(place.textContent).toBe('of b')
})

test.each([
  ['java.lang.UnsupportedClassVersionError: net/minecraft/client/main/Main', /^Crashed \(exit code 1\)The chosen Java is too old/],
  ['java.lang.NullPointerException', /^Crashed \(exit code 1\)$/],
])('a crash with %s is told in words', async (line, told) => {
  stubNative({ tail_log: ({ offset }) => ({ content: offset ? '' : `Error: ${line}\n`, offset: 5, reset: false }) })
  await showPage(<LogViewer instanceId="a" instanceName="A" live={false} exitCode={1} uploading={false} onUpload={() => {}} onClose={() => {}} />)
  await act(() => new Promise(done => setTimeout(done, 100))) // the log comes in pieces
  expect(document.querySelector('[role=status]')!.textContent).toMatch(told)
})
