import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../../dev/stubNative'
import { control, enter, OpenDialogs, press, showPage } from '../../../dev/testPage'
import type { SavedSkin } from '../../native/records'
import { copyName, freeName } from './skin'
import { SkinsView } from './SkinsView'
import type { CommandContext } from '../../commands/context'
import { skinCommands } from '../../commands/playerCommands'
import { ask } from '../../parts/ask'
import { receiveAccounts } from '../../state/accounts'
import { useUi } from '../../state/ui'
import { Told } from '../../state/work'

vi.mock('skinview3d', () => ({})) // as on a machine without 3D
vi.mock('../../parts/ask', () => ({ ask: vi.fn(async () => false) }))
vi.stubGlobal('fetch', async () => Response.json({ sections: [] }))

const skin = (id: string, name: string): SavedSkin => ({ id, name, file: `/s/${id}.png`, model: 'classic', cape_id: null })

test('names of new skins and copies', () => {
  const named = (...names: string[]) => names.map(name => skin(name, name))
  expect(freeName('Alex', named('Zuri'))).toBe('Alex')
  expect(freeName('Alex', named('ALEX', 'alex (2)'))).toBe('Alex (3)')
  expect(copyName('Steve', named('Steve'))).toBe('Steve (1)')
  expect(copyName('Zuri (4)', named('Zuri (4)', 'zuri (1)'))).toBe('Zuri (2)')
  expect(copyName('(7)', named('(7)'))).toBe('(7) (1)')
})

async function show(skins: SavedSkin[], selected: string | null) {
  const native = stubNative({
    seed_current_skin: () => ({ skins, selected }),
    skin_profile: () => ({ id: '', name: 'PlayerOne', skin_url: null, model: 'classic', capes: [] }),
    create_preset: ({ name }) => skin('new', name),
    update_preset: ({ skinId, name }) => skin(skinId, name),
    apply_saved_skin: () => null,
  })
  const worn = vi.fn()
  const account = { id: `${Math.random()}`, username: 'PlayerOne', session: 'microsoft' as const }
  await showPage(
    <>
      <SkinsView account={account} onSignIn={() => {}} onWorn={worn} />
      <OpenDialogs />
    </>,
  )
  return { native, worn }
}

const nameField = () => (document.querySelector('[role=dialog] input') as HTMLInputElement | null)?.value
const editorShows = (name: string | undefined) =>
  vi.waitFor(async () => {
    await act(async () => {})
    expect(nameField()).toBe(name)
  })

test('each dropped skin gets its turn in the editor, other files do not', async () => {
  const { native } = await show([skin('a', 'Alex')], null)
  const png = (width: number) => new Uint8Array(24).fill(width, 19, 20).fill(64, 23)
  const sizes = { 'notes.txt': 64, 'alex.png': 64, 'photo.jpeg': 64, 'photo.png': 128, 'cool.skin.PNG': 64, 'last.png': 64 }
  const drop = new Event('drop', { bubbles: true, cancelable: true })
  const files = Object.entries(sizes).map(([name, width]) => new File([png(width)], name))
  Object.assign(drop, { dataTransfer: { files, types: ['Files'] } })
  await act(async () => void document.querySelector('[data-dropping]')!.dispatchEvent(drop))
  await editorShows('alex')
  expect((control('Save') as HTMLButtonElement).disabled).toBe(true)
  expect(document.body.textContent).toContain('That name is already used')
  expect(useUi.getState().error?.message).toContain('photo.png is no skin')
  await enter('Name', ' Alex 2 ')
  await press('Save')
  expect(native.calls('create_preset')).toMatchObject([{ name: 'Alex 2', model: 'classic', data: png(64), url: null }])

  await editorShows('cool.skin')
  await press('Cancel')
  await editorShows('last')
  await press('Cancel')
  await editorShows(undefined)
})

test('the worn skin is put on again when it is saved, another one is not', async () => {
  const { native, worn } = await show([skin('a', 'Alex'), skin('b', 'Kai')], 'a')
  await press('Kai')
  await press('Save')
  expect(native.calls('update_preset').at(-1)).toMatchObject({ skinId: 'b', wear: false })
  await editorShows(undefined)

  await press('Alex')
  await press('Slim')
  await press('Save & Apply')
  expect(native.calls('update_preset').at(-1)).toMatchObject({ skinId: 'a', name: 'Alex', model: 'slim', data: null, wear: true })
  expect(worn.mock.lastCall![0]).toMatch(/^\/local\/s\/a\.png\?v=\d+$/)
  await editorShows(undefined)

  native.answers.update_preset = () => Promise.reject({ message: 'modpack error: saved, but not put on: 503', code: 'not-worn' })
  native.answers.seed_current_skin = () => ({ skins: [skin('old', 'Alex 2'), skin('a', 'Alex')], selected: 'old' })
  await press('Alex')
  await press('Save & Apply')
  await editorShows(undefined)
  expect(worn).toHaveBeenCalledOnce()
  expect(useUi.getState().error).toMatchObject({ message: 'saved, but not put on: 503', place: 'play' })
  expect(document.querySelector('[aria-label="Alex 2"]')?.textContent).toContain('Selected')
})

test('a skin that takes long to put on leaves the editor of the next one open', async () => {
  const { native } = await show([skin('a', 'Alex'), skin('b', 'Kai')], 'a')
  const saved = deferred<SavedSkin>()
  native.answers.update_preset = () => saved.promise
  await press('Alex')
  await press('Save & Apply')
  await press('Cancel')
  await editorShows(undefined)
  await press('Kai')
  await enter('Name', 'Kai the Great')
  await act(async () => saved.resolve(skin('a', 'Alex')))
  await editorShows('Kai the Great')
})

test('a deleted skin is gone at once, before another click can hit the next one', async () => {
  const { native } = await show([skin('a', 'Alex'), skin('b', 'Kai')], null)
  native.answers.delete_skin = () => deferred().promise
  await press('Delete preset')
  expect(document.querySelector('[aria-label="Alex"]')).toBeNull()
  expect(document.querySelector('[aria-label="Kai"]')).not.toBeNull()
})

test('a skin that no trash takes stays, unless the player agrees', async () => {
  const { native } = await show([skin('a', 'Alex')], null)
  native.answers.delete_skin = ({ forGood }) => {
    if (!forGood) throw { message: 'no trash', code: 'no-trash' }
  }
  await press('Delete preset')
  await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce())
  expect(native.calls('delete_skin')).toEqual([{ accountId: expect.any(String), skinId: 'a', forGood: false }])

  native.answers.list_skins = () => ({ skins: [skin('a', 'Alex')], selected: null })
  receiveAccounts({ accounts: [{ id: 'b', username: 'PlayerOne', uuid: '', kind: 'microsoft' }], selected: 'b' })
  const typed = skinCommands.find(({ path }) => path[1] === 'delete')!
  await expect(typed.run(() => 'Alex', {} as CommandContext)).rejects.toThrow(Told)
  expect(native.calls('delete_skin').at(-1)).toEqual({ accountId: 'b', skinId: 'a', forGood: false })
})

test('a damaged list of skins says so', async () => {
  const { native } = await show([], null)
  native.answers.seed_current_skin = () => {
    throw { message: 'failed to read skins.json' }
  }
  await showPage(<SkinsView account={{ id: 'other', username: 'Ann', session: 'offline' }} onSignIn={() => {}} onWorn={() => {}} />)
  await vi.waitFor(() => expect(document.querySelector('[role=alert]')?.textContent).toBe('failed to read skins.json'))
})
