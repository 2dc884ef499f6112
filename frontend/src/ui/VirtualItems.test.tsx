import { act, useState } from 'react'
import { beforeAll, expect, test, vi } from 'vitest'
import { press, showPage } from '../../dev/testPage'
import { useSelection } from './selection'
import { VirtualList } from './VirtualItems'

// The test's document has no layout.
beforeAll(() => {
  Object.defineProperty(HTMLElement.prototype, 'offsetHeight', { configurable: true, get: () => 400 })
  Object.defineProperty(HTMLElement.prototype, 'clientHeight', { configurable: true, get: () => 400 })
})

const all = Array.from({ length: 500 }, (_, i) => `mod ${i}`)
const itself = (item: string) => item
const open = vi.fn()

function Mods() {
  const [items, setItems] = useState(all)
  const selection = useSelection(items)
  return (
    <>
      <VirtualList label="Mods" items={items} itemKey={itself} rowHeight={40} selection={selection} onOpen={open}>
        {item => (
          <>
            {item}
            <button onClick={() => setItems(items.filter(other => other !== item))}>Remove {item}</button>
          </>
        )}
      </VirtualList>
      <output>{[...selection.chosen].join()}</output>
    </>
  )
}

const focused = () => document.activeElement?.firstChild?.nextSibling?.firstChild?.textContent
const key = (name: string, held: KeyboardEventInit = {}) =>
  act(async () => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, ...held })))
const selected = () => document.querySelector('output')!.textContent

test('a list of any length is used by keyboard alone', async () => {
  await showPage(<Mods />)
  expect(document.querySelectorAll('[role=row]').length).toBeLessThan(30)
  document.querySelector<HTMLElement>('[role=gridcell][tabindex="0"]')!.focus()
  await key('ArrowDown')
  expect(focused()).toBe('mod 1')
  await key('Enter')
  expect(open).toHaveBeenCalledWith('mod 1')
  await key('ArrowDown', { shiftKey: true })
  await key('ArrowDown', { shiftKey: true })
  expect(selected()).toBe('mod 1,mod 2,mod 3')
  await key(' ')
  expect(selected()).toBe('mod 1,mod 2')
  await key('Escape')
  expect(selected()).toBe('')
  await key('End')
  expect(focused()).toBe('mod 499')
})

test('a control in a row acts alone, and the focus stays in the list when its row goes', async () => {
  open.mockClear()
  await showPage(<Mods />)
  const button = [...document.querySelectorAll('button')].find(one => one.textContent === 'Remove mod 2')!
  await act(async () => button.focus())
  await press('Remove mod 2')
  expect(open).not.toHaveBeenCalled()
  expect(focused()).toBe('mod 3')
})
