import { act } from 'react'
import { expect, test } from 'vitest'
import { instance } from '../../dev/fixtures'
import { stubNative } from '../../dev/stubNative'
import { OpenDialogs, showPage } from '../../dev/testPage'
import { receiveInstances } from '../state/instances'
import { closeWindow } from './closing'

test('who closes the launcher is told what goes on, whatever the instances are called', async () => {
  stubNative({ window_saved: () => null })
  const names = ['Harbour', 'Export', 'World', 'Content', 'Constructor']
  receiveInstances(names.map(name => instance({ id: name.toLowerCase(), name })))
  await showPage(<OpenDialogs />)
  const cases: [string, string][] = [
    ['__install__', 'A modpack is being installed.'],
    ['__import__', 'Instances are being imported.'],
    ['__java__', 'Java is being downloaded.'],
    ['export:harbour', 'Harbour is being exported.'],
    ['publish:harbour', 'Harbour is being published.'],
    ['content:harbour:1f', 'Content is being installed in Harbour.'],
    ['world:harbour:Cave', 'A world of Harbour is being backed up or exported.'],
    ...names.map((name): [string, string] => [name.toLowerCase(), `${name} is being started or updated.`]),
    ['export:export', 'Export is being exported.'],
  ]
  await act(async () => void closeWindow({ id: 1, work: cases.map(([key]) => key), restarts: false }))
  const lines = [...document.querySelectorAll('[role=dialog] span.block')].map(line => line.textContent)
  expect(lines.slice(1)).toEqual(cases.map(([, text]) => text))
})
