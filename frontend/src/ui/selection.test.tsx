import { act, useEffect } from 'react'
import { expect, test } from 'vitest'
import { showPage } from '../../dev/testPage'
import { useSelection, type Selection } from './selection'

let selection: Selection
function Items({ keys }: { keys: string[] }) {
  const now = useSelection(keys)
  useEffect(() => void (selection = now))
  return null
}
const chosen = async (change: () => void) => {
  await act(async () => change())
  return [...selection.chosen].join('')
}

test('rows are chosen one by one, as a range, and never while a filter hides them', async () => {
  const show = await showPage(<Items keys={[...'abcdef']} />)
  expect(await chosen(() => selection.toggle('b'))).toBe('b')
  expect(await chosen(() => selection.extendTo('d'))).toBe('bcd')
  expect(await chosen(() => selection.toggle('c'))).toBe('bd')
  expect(await chosen(() => selection.extendTo('a'))).toBe('abcd')
  await show(<Items keys={[...'bdx']} />)
  expect([...selection.chosen].join('')).toBe('bd')
  expect(await chosen(() => selection.all())).toBe('bdx')
  expect(await chosen(() => selection.clear())).toBe('')
})
