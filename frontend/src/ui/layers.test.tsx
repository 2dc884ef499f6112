import { act, useState } from 'react'
import { expect, test } from 'vitest'
import { control, press, showPage } from '../../dev/testPage'
import { Dialog } from './Dialog'
import { Menu, MenuItem } from './Menu'
import { anchorAt } from './popup'

function Card() {
  const [open, setOpen] = useState<'menu' | 'dialog'>()
  const close = () => setOpen(undefined)
  return (
    <>
      <button onClick={() => setOpen('menu')}>More</button>
      {open === 'menu' && (
        <Menu anchor={anchorAt(0, 0)} onClose={close}>
          <MenuItem onClick={() => setOpen('dialog')}>Share</MenuItem>
        </Menu>
      )}
      {open === 'dialog' && (
        <Dialog title="Sharing" onClose={close}>
          Ready
        </Dialog>
      )}
    </>
  )
}

test('a menu closes when its button scrolls away, and not for other lists', async () => {
  await showPage(
    <>
      <ul />
      <main>
        <Card />
      </main>
    </>,
  )
  const scroll = (name: string) => act(async () => void document.querySelector(name)!.dispatchEvent(new Event('scroll')))
  const isOpen = () => document.querySelector('[role=menu]') !== null
  act(() => control('More').focus())
  await press('More')
  await scroll('ul')
  expect(isOpen()).toBe(true)
  await scroll('main')
  expect(isOpen()).toBe(false)
})

test('after a dialog that a menu has opened, the focus is at the button of that menu', async () => {
  await showPage(<Card />)
  for (const name of ['More', 'Share']) {
    act(() => control(name).focus())
    await press(name)
  }
  await press('Close')
  await act(() => new Promise(done => setTimeout(done, 250)))
  expect(document.activeElement).toBe(control('More'))
})

test('who goes on while a dialog still closes is left there', async () => {
  await showPage(
    <>
      <Card />
      <input aria-label="Search" />
    </>,
  )
  for (const name of ['More', 'Share', 'Close']) await press(name)
  expect(control('Search').closest('[inert]')).toBeNull()
  act(() => control('Search').focus())
  await act(() => new Promise(done => setTimeout(done, 250)))
  expect(document.activeElement).toBe(control('Search'))
})
