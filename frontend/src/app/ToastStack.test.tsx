import { act } from 'react'
import { beforeEach, expect, test } from 'vitest'
import { press, showPage } from '../../dev/testPage'
import { pushToast, removeToast, upsertProgressToast, useToasts } from '../state/toasts'
import { ToastStack } from './ToastStack'

beforeEach(() => useToasts.setState({ toasts: [] }))

const shown = () => [...document.querySelectorAll('[role=status] p')].map(one => one.textContent)
const point = (type: string, target: Element) => act(async () => void target.dispatchEvent(new MouseEvent(type, { bubbles: true })))

test('notices under the pointer stay where they are until it leaves, or closes them', async () => {
  await showPage(<ToastStack />)
  await act(async () => {
    upsertProgressToast('a', 'Valley', null)
    pushToast('Exported', 'error')
  })
  await point('pointerover', document.querySelector('[role=status] p')!)
  await act(async () => {
    removeToast('a')
    pushToast('Installed Valley', 'success')
  })
  expect(shown()).toEqual(['Valley', 'Exported', 'Installed Valley'])
  await point('pointermove', document.querySelector('[role=status] p')!)
  await press('Close')
  expect(shown()).toEqual(['Exported', 'Installed Valley'])
  await press('Close')
  expect(shown()).toEqual(['Installed Valley'])
  await act(async () => pushToast('Saved', 'success'))
  await point('pointermove', document.body)
  expect(shown()).toEqual(['Installed Valley', 'Saved'])
})

test.each([
  { beside: 'a dialog', offsetLeft: 20, stays: 'left-5!' },
  { beside: 'a view', offsetLeft: 860, stays: 'right-5!' },
])('notices under the pointer stay beside $beside when that closes or another opens', async ({ offsetLeft, stays }) => {
  await showPage(<ToastStack />)
  await act(async () => pushToast('Exported', 'error'))
  const stack = document.querySelector('[role=status]')!
  Object.defineProperty(stack, 'offsetLeft', { value: offsetLeft })
  await point('pointerover', stack.querySelector('p')!)
  expect(stack.classList).toContain(stays)
  await point('pointermove', document.body)
  expect(stack.classList).not.toContain(stays)
})
