import { expect, test, vi } from 'vitest'
import { press, showPage } from '../../../dev/testPage'
import { FlavorPicker } from './FlavorPicker'

test('of endless choices the first show, with the one that holds, and how many there are besides', async () => {
  const choices = Array.from({ length: 300_000 }, (_, at) => ({ id: `c${at}`, name: `Choice ${at}`, description: null, default: at === 250_000 }))
  const confirm = vi.fn()
  await showPage(<FlavorPicker title="Pack" groups={[{ id: 'g', name: 'Size', description: null, side: 'both', choices }]} onBack={() => {}} onConfirm={confirm} />)
  const shown = () => [...document.querySelectorAll('[role=radio]')]
  expect(shown()).toHaveLength(101)
  expect(shown().at(-1)!.textContent).toBe('Choice 250000')
  await press('Show more (299899 left)')
  expect(shown()).toHaveLength(201)
  await press('Install')
  expect(confirm).toHaveBeenCalledWith(['c250000'])
})
