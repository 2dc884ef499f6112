import { act, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { instance } from '../../../dev/fixtures'
import { stubNative } from '../../../dev/stubNative'
import { control, showPage } from '../../../dev/testPage'
import { InstancesView, type InstancesViewProps } from './InstancesView'

const none = new Set<string>()
const nothing = () => {}
const inputs: Omit<InstancesViewProps, 'selectedId' | 'onSelect' | 'onShow'> = {
  instances: ['Castle', 'Mill'].map(name => instance({ id: name, name })),
  showFeatured: true,
  folders: [],
  runningIds: none,
  maintainingIds: none,
  workingIds: none,
  installingId: null,
  accountName: null,
  onChangeFolders: nothing,
  onSaveInstance: nothing,
  onOpenSettings: nothing,
  onShare: nothing,
  onExport: nothing,
  onAdd: nothing,
  onBrowse: nothing,
  onAddAccount: nothing,
  onPlay: nothing,
  onDelete: nothing,
}

beforeEach(() => {
  stubNative({})
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

/** The view as long as it is shown, and then what is selected. */
function Launcher() {
  const [selected, select] = useState<string | null>(null)
  const [playing, play] = useState(false)
  if (playing) return `plays ${selected}`
  return <InstancesView {...inputs} selectedId={selected} onSelect={select} onShow={() => play(true)} />
}

const selected = () => document.querySelector('li[aria-current=true]')?.getAttribute('data-stop')
const click = (name: string) => act(async () => void control(name).dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 })))
const wait = (milliseconds: number) => act(async () => vi.advanceTimersByTime(milliseconds))

test('a click on a name selects at once, and opens unless a second one renames', async () => {
  await showPage(<Launcher />)
  await click('Mill')
  expect(selected()).toBe('Mill')
  await click('Mill')
  await wait(1000)
  expect(document.activeElement).toHaveProperty('value', 'Mill')
  await click('Castle')
  await wait(1000)
  expect(document.body.textContent).toBe('plays Castle')
})

test('who leaves a name that they have clicked finds the instance open before they reach anything else', async () => {
  await showPage(<Launcher />)
  await click('Castle')
  await act(async () => void control('Castle').dispatchEvent(new MouseEvent('pointerout', { bubbles: true })))
  expect(document.body.textContent).toBe('plays Castle')
})
