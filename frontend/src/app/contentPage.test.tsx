// A player who does anything at any time, and a core whose work, answers and events come in any order that it allows.
import { act } from 'react'
import { expect, test } from 'vitest'
import { instance, settings } from '../../dev/fixtures'
import { randomOf } from '../../dev/random'
import { stubNative } from '../../dev/stubNative'
import { showPage } from '../../dev/testPage'
import type { InstalledMod } from '../native/records'
import { deleteInstance, receiveInstances, selectInstance, showSelected, useInstances } from '../state/instances'
import { installPack, launchInstance, useOperations } from '../state/operations'
import { workOnPack } from '../state/packs'
import { receiveSettings } from '../state/settings'
import { showView, useUi } from '../state/ui'
import { lastKnown } from '../state/useNative'
import { DialogHost } from './dialogs'
import { listenToNative } from './eventHandlers'
import { ContentPage } from './pages'

for (const side of ['offsetHeight', 'clientHeight'])
  Object.defineProperty(HTMLElement.prototype, side, { configurable: true, get: () => 400 })

type Mods = Map<string, { managed: boolean; enabled: boolean }>
/** Pieces of work that follow each other. */
type Line = (() => void)[]

const packed = ['one', 'two', 'three', 'four', 'five', 'six', 'seven']
const own = (...names: string[]): Mods => new Map(names.map(name => [name, { managed: false, enabled: true }]))
const done = { error: null, cancelled: false }
const report = (instance_id: string) => ({ instance_id, stage: 'syncing_modpack', message: '', current: 1, total: 2 }) as const

class Story {
  log: string[] = []
  private random
  private has = new Map([['a', own('lamp', 'door', 'moss')], ['b', own('rail')]])
  private busy = new Set<string>()
  private installing = false
  private commands: Line = []
  private events: Line = []
  private lines = new Set([this.commands, this.events])
  private native
  readonly end

  constructor(seed: number) {
    this.random = randomOf(seed)
    const change = (make: (mods: Mods, name: string, enabled: boolean) => void) =>
      this.inOrder(({ instanceId, path, enabled = false }: { instanceId: string; path: string; enabled?: boolean }) => {
        const mods = this.has.get(instanceId)
        const name = path.slice(5, -4)
        if (mods?.has(name)) make(mods, name, enabled)
        return null
      })
    this.native = stubNative({
      get_instances: this.inOrder(() => this.records()),
      set_active_instance: () => null,
      modpack_status: () => ({ failed: [], installed_version: '1' }),
      list_mods: this.slow(({ instanceId }) => this.mods(instanceId)),
      set_content_enabled: change((mods, name, enabled) => void (mods.get(name)!.enabled = enabled)),
      remove_content: change((mods, name) => void mods.delete(name)),
      sync_modpack: this.inOrder(({ instanceId: id }) =>
        this.work(id, [
          () => this.tell('modpack://progress', report(id)),
          () => packed.forEach(name => this.has.get(id)!.delete(name)),
          () => this.fill(id),
          () => this.tell('modpack://done', { instance_id: id, ...done }),
        ]),
      ),
      install_modpack: this.inOrder(() => this.install()),
      launch: this.inOrder(({ instanceId: id }) =>
        this.work(id, [
          () => this.fill(id),
          () => this.tell('launch://started', id),
          () => this.tell('launch://exited', { instance_id: id, code: 0, needs_relogin: false, ...done }),
        ]),
      ),
      delete_instance: this.slow(({ instanceId: id }) => {
        if (this.busy.has(id) || id === 'a') throw 'it is in use' // one always stays
        this.has.delete(id)
        return null
      }),
    })
    this.end = listenToNative()
    receiveSettings(settings)
    receiveInstances(this.records())
    showSelected('a')
  }

  private happens = (percent: number) => this.random() * 100 < percent
  private any = <T,>(list: readonly T[]) => list[Math.floor(this.random() * list.length)]
  private tell: ReturnType<typeof stubNative>['emit'] = (...event) => void this.events.push(() => void this.native.emit(...event))
  private fill = (id: string) => packed.forEach(name => this.has.get(id)?.set(name, { managed: true, enabled: true }))
  private records = () => [...this.has.keys()].map(id => instance({ id, name: id, modpack_locked: false, pack: { kind: 'packwiz', url: 'u', unsup: false } }))
  private mods = (id: string) =>
    [...(this.has.get(id) ?? [])].map(([name, state]) => ({ name, filename: name, path: `mods/${name}.jar`, category: 'mods', source: 'local', project_id: null, ...state }) as InstalledMod)

  /** A call is answered some time after it was worked on, and that is some time after the page has made it. */
  private answer<A, T>(line: () => Line, make: (args: A) => T) {
    return (args?: A) =>
      new Promise<T>((resolve, reject) => {
        const mine = line()
        mine.push(() => {
          try {
            const value = make(args!)
            mine.unshift(() => resolve(value))
          } catch (error) {
            mine.unshift(() => reject(error))
          }
        })
      })
  }
  private inOrder = <A, T>(make: (args: A) => T) => this.answer(() => this.commands, make)
  private slow = <A, T>(make: (args: A) => T) => this.answer(() => this.begin([]), make)
  private begin(line: Line) {
    this.lines.add(line)
    return line
  }

  /** Nobody else works on the instance until the last piece. */
  private work(id: string, pieces: Line) {
    if (this.busy.has(id) || !this.has.has(id)) throw 'this instance is busy'
    this.busy.add(id)
    const last = pieces.pop()!
    this.begin([...pieces, () => void (this.busy.delete(id), last())])
    return null
  }
  private install() {
    if (this.installing) throw 'another modpack is being installed'
    this.installing = true
    const id = [...'abcdefghijklmnopqrstuvwxyz'].find(free => !this.has.has(free))!
    const made = instance({ id, name: id })
    const cancelled = this.happens(30)
    this.has.set(id, new Map())
    return this.work(id, [
      () => this.tell('pack://started', made),
      () => this.tell('pack://progress', report(id)),
      () => void (cancelled ? this.has.delete(id) : this.fill(id)),
      () => {
        this.installing = false
        this.tell('pack://done', { instance_id: id, instance: cancelled ? null : made, error: null, cancelled })
      },
    ])
  }

  /** Does one piece of work, whichever. False when all is done. */
  private async goOn() {
    const line = this.any([...this.lines].filter(line => line.length > 0))
    const next = line?.shift()
    if (next) await act(async () => next())
    return next !== undefined
  }

  private click() {
    const names = ['Remove', 'Refresh', 'Enable', 'Disable', 'Select all']
    const found = this.any(
      [...document.querySelectorAll<HTMLElement>('button, [data-box]')].filter(
        one => !one.closest('[inert]') && !one.matches(':disabled') && (one.matches('[data-box], [role=switch]') || names.some(name => [one.textContent, one.ariaLabel].includes(name))),
      ),
    )
    if (!found) return
    this.log.push(`clicks ${found.ariaLabel || found.textContent || found.role} of ${found.closest('[role=row]')?.textContent ?? 'all'}`)
    found.click()
  }

  private move() {
    const what = this.random() * 100
    const id = this.any(useInstances.getState().instances)!.id
    const does = (name: string, make: () => unknown) => {
      this.log.push(`${name} ${id}`)
      void make()
    }
    const ignore = () => {}
    if (what < 50) this.click()
    else if (what < 62) does('looks at the content', () => showView('mods'))
    else if (what < 65) does('turns to something else', () => showView('settings'))
    else if (what < 70) does('selects', () => selectInstance(id))
    else if (what < 85) does('synchronises', () => workOnPack(id, 'sync_modpack').catch(ignore))
    else if (what < 92) does('installs a pack, looking at', () => installPack(() => window.native!.call('install_modpack', {})).then(made => made && selectInstance(made), ignore))
    else if (what < 96) does('plays', () => launchInstance(id))
    else does('deletes', () => deleteInstance(id, true).catch(ignore))
  }

  async play(steps: number) {
    for (let step = 0; step < steps; step++) {
      if (this.happens(60)) await this.goOn()
      else await act(async () => this.move())
    }
  }

  /** Lets all come to rest, and compares. */
  async compare() {
    await act(async () => showView('mods'))
    while (await this.goOn());
    const id = useInstances.getState().selectedId!
    const rows = (mods: InstalledMod[] | undefined) => mods?.map(({ path, managed, enabled }) => `${path} ${managed} ${enabled}`).sort()
    const story = `in ${id}\n${this.log.slice(-40).join('\n')}`
    expect(rows(lastKnown(`mods:${id}`)), story).toEqual(rows(this.mods(id)))
    expect(document.querySelector('h1')?.parentElement?.textContent, story).toContain(`${this.mods(id).length} installed`)
    const { maintaining, working, running, installs } = useOperations.getState()
    expect([...maintaining, ...working, ...running, ...installs], story).toEqual([])
  }
}

function Page() {
  const looks = useUi(ui => ui.view === 'mods')
  return (
    <>
      {looks && <ContentPage />}
      <DialogHost />
    </>
  )
}

// STORIES=400 npm test -- contentPage plays more of them.
const stories = Number(process.env.STORIES ?? 6)

test('the list of content shows in the end what is there, whatever happens and in whatever order', { timeout: 60_000 + stories * 10_000 }, async () => {
  await import('../features/content/ContentView') // which takes real time
  await showPage(<Page />)
  for (let seed = 1; seed <= stories; seed++) {
    for (const store of [useOperations, useUi, useInstances]) (store as typeof useUi).setState((store as typeof useUi).getInitialState(), true)
    const story = await act(async () => new Story(seed))
    for (let part = 0; part < 4; part++) {
      await story.play(50)
      await story.compare()
    }
    story.end()
  }
})
