import { create } from 'zustand'
import { failureOf, type Failure } from '../../native/errors'
import type { ExportConfig, ExportTree, SetupChanges } from '../../native/records'
import { on } from '../../native/transport'
import { useOperations } from '../../state/operations'
import { showError } from '../../state/ui'
import { Told } from '../../state/work'
import { changesOf, contentOf, draftOf, isEdited, noEdits, together, withNone, withTicks, type Content, type Details, type Draft, type Edits } from './draft'

interface Core {
  /** Makes changes of the setup, and answers the list as it is then. Without changes it only looks. */
  change: (changes: SetupChanges, setup: ExportConfig | undefined) => Promise<ExportTree>
  /** Whether the player is asked about what may be private before anybody gets it. */
  asks: boolean
  onEdit?: () => void
  /** Told when the core has made all changes. */
  onSettled?: () => void
}

interface Shown {
  content: Content | undefined
  draft: Draft | undefined
  /** Whether the list is that of now: nothing can be ticked in any other, and no pack made of it. */
  isCurrent: boolean
  /** Why there is no such list. */
  error: Failure | undefined
}

const uses = ['working', 'running', 'maintaining'] as const

/** The last call for each instance. The next one waits for it, also after another dialog has opened. */
const turns = new Map<string, Promise<void>>()

/**
 * What an instance has for a pack, and what of it the player wants: the core's last answer, with what they have done
 * since on top. That goes to the core at once, by the names that they touched, and the answer is the next list.
 */
export class PackChoice {
  readonly useShown = create<Shown>(() => ({ content: undefined, draft: undefined, isCurrent: false, error: undefined }))
  private content: Content | undefined
  private error: Failure | undefined
  private edits = noEdits
  private sent = noEdits
  /** Lists that were asked for, and the one that came last. */
  private wanted = 0
  private answered = 0
  private refused = 0
  private holds = 0
  private working: Promise<void> | undefined

  constructor(
    private instanceId: string,
    private core: Core,
  ) {}

  /** Loads the list, and again whenever the instance's files have changed. Answers what ends that. */
  open() {
    const usesOf = (all: ReturnType<typeof useOperations.getState>) => uses.filter(use => all[use].has(this.instanceId)).join()
    const ends = [
      useOperations.subscribe((now, before) => usesOf(now) !== usesOf(before) && this.reload()),
      on('content://changed', instanceId => instanceId === this.instanceId && this.reload()),
    ]
    this.reload()
    return () => ends.forEach(end => end())
  }

  reload() {
    this.wanted++
    this.work()
  }

  tick(paths: Iterable<string>, on: boolean) {
    const { content, draft, isCurrent } = this.useShown.getState()
    if (isCurrent) this.edit({ ...this.edits, ticks: withTicks(content!, draft!, this.edits.ticks, paths, on) })
  }

  /** Ticks nothing, also of what is not here. */
  tickNone(kind: 'mods' | 'files') {
    const { content, draft, isCurrent } = this.useShown.getState()
    if (isCurrent) this.edit({ ...this.edits, ticks: withNone(content!, draft!, this.edits.ticks, kind) })
  }

  describe(change: (details: Details) => Partial<Details>) {
    const { draft } = this.useShown.getState()
    if (draft) this.edit({ ...this.edits, details: { ...this.edits.details, ...change(draft) } })
  }

  /** What the player sees ticked. A pack has nothing else, unless they are asked about it. */
  ticked() {
    const { mods, files } = this.useShown.getState().draft!
    return [...mods, ...files]
  }

  /** Answers the setup once the core has made all that the player chose of it, and throws when it has not. */
  async settled() {
    const { refused } = this
    await this.working
    if (this.error) throw this.error
    if (this.refused !== refused) throw new Told()
    return this.content!.setup
  }

  /** Does something for which the list stays as it is. It comes anew after that. */
  async hold<T>(act: () => Promise<T>) {
    this.holds++
    this.show()
    try {
      return await act()
    } finally {
      this.holds--
      this.reload()
    }
  }

  private edit(edits: Edits) {
    this.edits = edits
    this.core.onEdit?.()
    this.work()
  }

  private show() {
    const { content, error, core } = this
    const { working, maintaining } = useOperations.getState()
    const isChanging = working.has(this.instanceId) || maintaining.has(this.instanceId)
    const isCurrent = content !== undefined && !error && this.answered === this.wanted && this.holds === 0 && !isChanging
    this.useShown.setState({ content, error, isCurrent, draft: content && draftOf(content, together(this.sent, this.edits), core.asks) })
  }

  private work() {
    this.show()
    if (this.working) return
    this.working = (turns.get(this.instanceId) ?? Promise.resolve()).then(() => this.talk())
    turns.set(this.instanceId, this.working)
  }

  private async talk() {
    let hasChanged = false
    while (this.answered !== this.wanted || isEdited(this.edits)) {
      const { wanted, edits } = this
      this.sent = edits
      this.edits = noEdits
      try {
        this.content = contentOf(await this.core.change(changesOf(edits), this.content?.setup))
        this.error = undefined
        hasChanged ||= isEdited(edits)
      } catch (error) {
        if (isEdited(edits)) {
          this.refused++
          this.wanted++ // nobody knows what the core has made of it
          showError(error)
        } else this.error = failureOf(error)
      }
      this.answered = wanted
      this.sent = noEdits
      this.show()
    }
    this.working = undefined
    if (hasChanged) this.core.onSettled?.()
  }
}
