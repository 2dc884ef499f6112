import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { lastError, showPage } from '../../../dev/testPage'
import type { LoaderVersionInfo } from '../../native/records'
import { CustomTab } from './CustomTab'

const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('button')]
const button = (label: string) => buttons().find(one => one.textContent === label)!
const press = (label: string) => act(async () => button(label).click())

test('only what can be installed can be created', async () => {
  vi.useFakeTimers()
  const quilt = deferred<LoaderVersionInfo[]>()
  const native = stubNative({
    minecraft_versions: () => [
      { id: '25w03a', kind: 'snapshot' },
      { id: '1.21.4', kind: 'release' },
    ],
    supported_loaders: () => ['vanilla', 'fabric', 'quilt', 'forge'],
    loader_versions: ({ loader }) =>
      loader === 'quilt' ? quilt.promise : loader === 'forge' ? [] : [{ version: '0.16.9', stable: true }],
    create_custom_instance: () => Promise.reject('the disk is full'),
  })
  await showPage(<CustomTab onCreated={() => {}} />)
  expect(button('1.21.4')).toBeDefined() // the newest release
  await act(() => vi.advanceTimersByTimeAsync(400)) // typing has paused
  expect(button('NeoForge').disabled).toBe(true)

  await press('Quilt')
  expect(button('Create instance').disabled).toBe(true) // its versions are not known yet
  await press('Forge')
  expect(document.querySelector('[role=alert]')?.textContent).toMatch('Forge has no build for Minecraft 1.21.4')
  await act(async () => quilt.resolve([{ version: '1', stable: true }]))
  expect(button('Create instance').disabled).toBe(true) // a late answer changes nothing

  await press('Fabric')
  await press('Create instance')
  expect(native.calls('create_custom_instance')).toEqual([
    { name: '', minecraftVersion: '1.21.4', loader: 'fabric', loaderVersion: 'stable' },
  ])
  expect(lastError()).toBe('the disk is full')
  expect(button('Create instance').disabled).toBe(false) // to try again
})
