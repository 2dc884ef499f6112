import { act } from 'react'
import { expect, test } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { showPage } from '../../../dev/testPage'
import { useThumbnail } from './thumbnails'

function Picture({ path, large }: { path: string; large?: boolean }) {
  const thumbnail = useThumbnail(path, large)
  return <i>{typeof thumbnail === 'object' ? thumbnail.source : thumbnail}</i>
}

test('two pictures are made at a time, the large one next, and none that is out of sight', async () => {
  const asked: { path: string; done: ReturnType<typeof deferred<string>> }[] = []
  stubNative({
    screenshot_thumb: ({ path }) => {
      const done = deferred<string>()
      asked.push({ path, done })
      return done.promise
    },
  })
  const small = (names: string) => [...names].map(name => <Picture key={name} path={name} />)
  const show = await showPage(<>{small('abcdef')}</>)
  expect(asked.map(one => one.path)).toEqual(['a', 'b'])

  await show(<>{[...small('abf'), <Picture key="L" path="L" large />]}</>)
  await act(async () => asked[0]!.done.resolve('/t/a b.jpg'))
  await act(async () => asked[1]!.done.reject('damaged'))
  expect(asked.map(one => one.path)).toEqual(['a', 'b', 'L', 'f'])
  expect(document.body.textContent).toContain('/local/t/a%20b.jpgfailedwaiting')

  await show(<>{small('a')}</>)
  expect(asked.length).toBe(4)
  expect(document.body.textContent).toBe('/local/t/a%20b.jpg')
})
