import { act } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { instance } from '../../dev/fixtures'
import { PackChoices, setupOf, usualSelection } from '../../dev/packChoices'
import { randomOf } from '../../dev/random'
import { stubNative } from '../../dev/stubNative'
import { showPage } from '../../dev/testPage'
import type { ExportTreeMod, PackShare, PublishResult } from '../native/records'
import { receiveInstances } from '../state/instances'
import { join, leave } from '../state/operations'
import { closeDialog, useUi } from '../state/ui'
import { DialogHost } from './dialogs'
import { openExport, openSharing } from './shareDialogs'

/** Room for all rows. */
for (const side of ['offsetHeight', 'clientHeight'])
  Object.defineProperty(HTMLElement.prototype, side, {
    configurable: true,
    get(this: HTMLElement) {
      return this.dataset.index === undefined ? 9000 : 30
    },
  })

const params = { author: null, description: null, min_memory_mb: null, max_memory_mb: null, jvm_args: [], news_url: null, playercount_url: null, news: null }
const mod = (path: string): ExportTreeMod => ({ path, name: path, filename: path, category: 'mods', side: 'both', source: 'modrinth', project_id: path, version_id: 'v', enabled: true, part: 'included' })
const nothing: PublishResult = { needs_confirm: false, embedded: [], personal: [], new_key: false, newer: false, share: null, left_out: [], cancelled: false, unconfirmed: false }

const pathOf = (cell: Element) => cell.querySelector('[title]')!.getAttribute('title')!
/** What a player sees of the list: whether each file is ticked. */
const seen = () => new Map([...document.querySelectorAll('[role=gridcell]')].map(cell => [pathOf(cell), cell.getAttribute('aria-selected') === 'true']))

/** An instance that is shared, exported and played at random, with a core whose answers come in any order, late or not at all. */
class Story {
  log: string[] = []
  private random: () => number
  private id: string
  private choices = new PackChoices(['mods/a.jar', 'mods/b.jar'].map(mod), new Map(['config/a', 'config/b', 'scripts/a', 'scripts/b', 'options.txt'].map(path => [path, 1])))
  private friends = new Set<string>()
  private share: PackShare | null = null
  /** Calls on their way to the core, and answers on their way back. */
  private travelling: (() => void)[] = []
  private isReliable = false
  private asked: string[] = []
  private agreed: string[] = []
  private screen = new Map<string, boolean>()
  private created = 0
  private last = ''
  private isSharing = false
  private emit

  constructor(seed: number) {
    this.random = randomOf(seed)
    this.id = `story-${seed}`
    const { choices } = this
    const { emit } = stubNative({
      forge_token_present: () => true,
      forge_remembered: () => true,
      get_instances: () => [this.instance()],
      list_mods: () => [],
      share_diff: () => [],
      share_link: () => '',
      share_pending_changes: () => true,
      reveal_path: () => null,
      cancel_op: () => null,
      list_export_configs: () => choices.setups,
      export_tree: this.slow(({ configId }) => choices.tree(choices.find(configId) ?? setupOf())),
      change_setup: this.slow(({ setup, changes }) => choices.tree(choices.changed(setup, changes))),
      change_shared_setup: this.slow(({ changes }) => choices.changeShared('share', changes)),
      export_modpack_selected: this.slow(({ selection, shown }) => {
        this.compare(choices.taken(selection).filter(path => shown!.includes(path)), [])
        return '/a.zip'
      }),
      publish_pack: this.slow(({ confirmEmbedded, shown }) => this.publish(shown!, confirmEmbedded)),
      sync_from_shared: () => {
        this.travelling.push(() => {
          const all = [...choices.mods.map(({ path }) => path), ...choices.files.keys()]
          const mods = choices.mods.map(({ path }) => path).filter(path => this.friends.has(path))
          const files = [...usualSelection().files, ...this.friends].filter(path => !mods.includes(path))
          choices.save(setupOf({ id: 'share', selection: { ...usualSelection(), mods, files, known_mods: all } }))
          leave('maintaining', this.id)
        })
        return null
      },
    })
    this.emit = emit
    receiveInstances([this.instance()])
  }

  private instance = () => instance({ id: this.id, name: 'Castle', share: this.share })
  private happens = (percent: number) => this.random() * 100 < percent
  private any = <T,>(list: readonly T[]) => list[Math.floor(this.random() * list.length)]
  private tell = (text: string) => void this.log.push(text)

  private slow<A, T>(answer: (args: A) => T) {
    return (args: A) =>
      new Promise<T>((resolve, reject) =>
        this.travelling.push(() => {
          const fails = !this.isReliable && this.happens(5)
          if (fails && this.happens(50)) return this.travelling.push(() => reject('the disk is full'))
          const answered = answer(args)
          this.travelling.push(() => (fails ? reject('the disk is full') : resolve(structuredClone(answered))))
        }),
      )
  }

  /** What was ticked is what goes out; and all that the player was asked about. */
  private compare(out: string[], agreed: string[], screen = this.screen) {
    for (const [path, ticked] of screen) {
      const isThere = this.choices.files.has(path) || this.choices.mods.some(mod => mod.path === path)
      if (isThere && !agreed.includes(path)) expect(out.includes(path), `${path} goes out\n${this.log.join('\n')}`).toBe(ticked)
    }
  }

  /** What the next publication would have, or ask about. */
  private chosen() {
    const { selection } = this.choices.find('share') ?? setupOf()
    return [...this.choices.taken(selection), ...this.choices.taken(selection, 'in_doubt')]
  }

  private publish(shown: string[], confirmed: boolean): PublishResult {
    const { selection } = this.choices.find('share') ?? setupOf()
    const taken = this.choices.taken(selection)
    const doubtful = [...this.choices.taken(selection, 'in_doubt'), ...taken.filter(path => !shown.includes(path))]
    if (!confirmed) this.agreed = []
    if (doubtful.some(path => !this.agreed.includes(path))) {
      this.tell(`  is asked about ${doubtful}`)
      this.asked = doubtful
      return { ...nothing, needs_confirm: true, personal: doubtful }
    }
    this.friends = new Set([...taken, ...doubtful])
    this.tell(`  friends have ${[...this.friends]}`)
    this.compare([...this.friends], this.agreed)
    for (const path of doubtful) this.choices.doubtful.delete(path)
    const date = String(this.log.length)
    this.share = { provider: 'github', config_id: 'share', created_at: 'now', last_published: date, incomplete: false, params, published_params: params } as unknown as PackShare
    return { ...nothing, share: this.share }
  }

  /** Presses a control, if there is one that can be pressed. */
  private async press(...names: string[]) {
    const all = [...document.querySelectorAll<HTMLElement>('button, [role=tab], [role=checkbox]')]
    const found = all.find(one => names.some(name => [one.textContent?.trim(), one.getAttribute('aria-label')].some(text => text?.startsWith(name))) && !one.closest('[inert]') && !one.matches(':disabled'))
    if (found) this.tell(`presses ${found.textContent || found.getAttribute('aria-label')}`)
    await act(async () => found?.click())
    return found !== undefined
  }

  /** People change their mind: often it is the file of before. */
  private async click(box: boolean) {
    const cells = new Map([...document.querySelectorAll<HTMLElement>('[role=gridcell]')].filter(cell => !cell.closest('[inert]')).map(cell => [pathOf(cell), cell]))
    if (!cells.has(this.last) || this.happens(40)) this.last = this.any([...cells.keys()]) ?? ''
    const cell = cells.get(this.last)
    await act(async () => (box ? cell?.querySelector<HTMLElement>('[data-box]') : cell)?.click())
    if (cell) this.tell(`${box ? 'ticks' : 'clicks'} ${this.last}: ${seen().get(this.last)}`)
  }

  private async goOut() {
    const screen = seen()
    if (document.querySelector('[role=dialog] ~ [role=dialog]') === null && (await this.press('Publish update', 'Share now', 'Export'))) {
      this.screen = screen
      this.agreed = []
    }
  }

  private change(by: string) {
    const path = `${this.any(['scripts', 'config', 'saves'])}/${++this.created}`
    const gone = this.happens(40) ? this.any([...this.choices.files.keys()]) : undefined
    this.tell(`${by} writes ${path}${gone ? ` and removes ${gone}` : ''}`)
    this.choices.files.set(path, 1)
    if (this.happens(20)) this.choices.doubtful.add(path)
    if (gone) this.choices.files.delete(gone)
  }

  private async play() {
    const group = this.any(['running', 'maintaining'] as const)!
    await act(async () => join(group, this.id))
    this.change('a game')
    await this.travel()
    await act(async () => leave(group, this.id))
  }

  private async travel() {
    const next = this.travelling.splice(Math.floor(this.random() * this.travelling.length), 1)[0]
    if (next) await act(async () => next())
  }

  async step() {
    const what = this.random() * 100
    if (useUi.getState().dialogs.length === 0) {
      this.tell('opens')
      this.isSharing = this.happens(75)
      await act(async () => (this.isSharing ? openSharing(this.id) : openExport(this.id, this.any([undefined, ...this.choices.setups.map(({ id }) => id)]))))
    } else if (what < 15) await this.travel()
    else if (what < 30) {
      await this.rest(2)
      if (this.isSharing) this.compare(this.chosen(), [], seen())
    }
    else if (what < 65) await this.click(true)
    else if (what < 68) await this.click(false)
    else if (what < 71) await this.press('Select all', 'Select none')
    else if (what < 75) await this.press(this.any(['Mods', 'Files', 'Content', 'Changes', 'Choose', 'Refresh'])!)
    else if (what < 85) await this.goOut()
    else if (what < 88) {
      this.agreed = this.asked
      await this.press('Publish anyway')
    } else if (what < 89) await this.press('Cancel')
    else if (what < 91) await this.press('Sync from shared copy')
    else if (what < 93) await this.play()
    else if (what < 95) {
      this.change('somebody')
      if (this.happens(50)) await act(async () => this.emit('content://changed', this.id))
    } else if (what < 97) {
      await this.press('Close')
      await this.press('Discard')
      await act(() => vi.advanceTimersByTimeAsync(200))
    } else await act(() => vi.advanceTimersByTimeAsync(this.random() * 700))
  }

  /** Lets all come to rest. */
  private async rest(rounds = 5) {
    for (let round = 0; round < rounds; round++) {
      while (this.travelling.length > 0) await this.travel()
      await act(() => vi.advanceTimersByTimeAsync(1000))
    }
  }

  async end() {
    this.isReliable = true
    await this.rest()
    await act(async () => ['sharing', 'export'].forEach(closeDialog))
    await act(async () => openSharing(this.id))
    await this.rest()
    this.tell('looks at the end')
    if (!this.share) await this.press('2 mods', '1 mod', '0 mods')
    await this.press('Files')
    for (const folder of ['config', 'saves', 'scripts'])
      await act(async () => document.querySelector(`[role=gridcell] [title="${folder}"]`)?.closest<HTMLElement>('[role=gridcell]')!.click())
    const screen = [...seen()].filter(([path, ticked]) => ticked && this.choices.files.has(path)).map(([path]) => path)
    const core = this.chosen().filter(path => this.choices.files.has(path))
    expect(screen.sort(), this.log.join('\n')).toEqual(core.sort())
    await this.goOut()
    await this.rest()
    this.agreed = this.asked
    await this.press('Publish anyway')
    await this.rest()
    expect([...this.friends].filter(path => this.choices.files.has(path)).sort(), this.log.join('\n')).toEqual(screen)
  }
}

// STORIES=400 npm test -- shareDialogs plays more of them.
const stories = Number(process.env.STORIES ?? 0)
const seeds = stories ? Array.from({ length: stories }, (_, i) => i) : [5, 11, 19, 22, 26, 27]

test('what is ticked is what goes out, whatever happens and in whatever order', { timeout: 60_000 + stories * 2000 }, async () => {
  await Promise.all([import('../features/sharing/ShareManager'), import('../features/export/ExportDialog')]) // which takes real time
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  await showPage(<DialogHost />)
  for (const seed of seeds) {
    const story = new Story(seed)
    for (let step = 0; step < 100; step++) await story.step()
    await story.end()
    await act(async () => ['sharing', 'export'].forEach(closeDialog))
  }
})
