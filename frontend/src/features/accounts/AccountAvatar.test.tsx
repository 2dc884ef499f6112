import { act } from 'react'
import { expect, test } from 'vitest'
import { showPage } from '../../../dev/testPage'
import { setFaceTexture } from '../../state/accounts'
import { AccountAvatar } from './AccountAvatar'

test("a face is the skin's, else the avatar service's, else a letter", async () => {
  setFaceTexture('a', 'https://example.org/skin.png')
  await showPage(<AccountAvatar account={{ id: 'a', username: 'Juniper', uuid: 'u', kind: 'microsoft' }} size={32} />)
  const image = () => document.querySelector('img')
  const fail = () => act(async () => void image()!.dispatchEvent(new Event('error')))
  expect(image()!.src).toContain('skin.png')
  await fail()
  expect(image()!.src).not.toContain('skin.png')
  await fail()
  expect([image(), document.body.textContent]).toEqual([null, 'J'])
})
