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
