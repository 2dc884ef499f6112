import { beforeEach, expect, test } from 'vitest'
import './doubleClicks'

/** What has heard of a click. */
let heard: string[]

beforeEach(() => {
  heard = []
  document.body.innerHTML = ''
})

function show(id: string, name: string, act = () => {}) {
  const button = document.createElement('button')
  button.id = id
  button.ariaLabel = name
  button.onclick = () => {
    heard.push(id)
    act()
  }
  document.body.replaceChildren(button) // where the last one was
}

function click(detail: number) {
  const target = document.body.firstElementChild as HTMLButtonElement
  const kinds = target.disabled ? ['pointerdown'] : ['pointerdown', 'mousedown', 'click']
  for (const kind of kinds) target.dispatchEvent(new MouseEvent(kind, { bubbles: true, cancelable: true, detail }))
}

const rename = (name: string) => (document.body.firstElementChild!.ariaLabel = name)

test.each<{ what: string; clicks: number[]; begin: () => void; hears: string[] }>([
  { what: 'a button that stays', clicks: [1, 2, 3], begin: () => show('next', 'Next'), hears: ['next', 'next', 'next'] },
  { what: 'what appears in its place', clicks: [1, 2, 3, 4], begin: () => show('export', 'Export…', () => show('card', 'Castle')), hears: ['export'] },
  { what: 'what appears, when it is meant', clicks: [1, 1], begin: () => show('export', 'Export…', () => show('card', 'Castle')), hears: ['export', 'card'] },
  { what: 'what appears, by a key', clicks: [1, 0], begin: () => show('export', 'Export…', () => show('card', 'Castle')), hears: ['export', 'card'] },
  { what: 'a button that now does something else', clicks: [1, 2, 3], begin: () => show('main', 'Stop', () => rename('PLAY')), hears: ['main'] },
  {
    what: 'bins of a list that closes up',
    clicks: [1, 2, 3],
    begin: () => show('a', 'Remove', () => show('b', 'Remove', () => show('c', 'Remove'))),
    hears: ['a', 'b'], // a double click removes one, who goes on means more
  },
  {
    what: 'pins of a list that changes its order',
    clicks: [1, 2, 3],
    begin: () =>
      show('a', 'Pin', () => {
        const a = document.body.firstElementChild!
        show('b', 'Pin')
        document.body.append(a)
      }),
    hears: ['a'],
  },
])('who clicks again: $what', ({ clicks, begin, hears }) => {
  begin()
  clicks.forEach(click)
  expect(heard).toEqual(hears)
})

test('a second Enter does nothing to what appears', () => {
  const press = (key: string) => document.body.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  show('run', 'Run')
  expect([press('Enter'), press('Enter')]).toEqual([true, true])
  show('create', 'Create')
  expect([press('Enter'), press('Tab'), press('Enter')]).toEqual([false, true, true])
  rename('Cancel')
  expect(press('Enter')).toBe(false)
})

test('who clicks on a disabled button until it can be used is heard', () => {
  show('back', 'Back')
  click(1)
  show('export', 'Export')
  const button = document.body.firstElementChild as HTMLButtonElement
  button.disabled = true
  click(1)
  button.disabled = false
  click(2)
  expect(heard).toEqual(['back', 'export'])
})
