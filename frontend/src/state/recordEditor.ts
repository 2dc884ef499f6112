
interface Store<T> {
  /** Puts the record before the user. */
  show: (record: T) => void
  /** Gets only what was changed: the native side may have changed the rest meanwhile. */
  save: (changes: Partial<T>) => Promise<unknown>
  /** Reads the record as it is stored. */
  load: () => Promise<T>
  /** Says why an edit was not saved. */
  refused: (error: unknown) => void
}

/** Time between two saves, in milliseconds: a slider moves faster than a disk writes. */
const pace = 250

/**
 * A record that lives on the native side and is edited here. An edit shows at once and is saved in its turn; one that
 * is refused disappears again, and the user is told. Fresh copies may arrive at any time: edits stay on top of them.
 */
export class RecordEditor<T extends object> {
  private edits: Partial<T> = {}
  private sent: Partial<T> = {}
  private saving: Promise<boolean> | undefined
  private hurry = false
  private wake = () => {}
  private lastSave = -pace

  constructor(
    private stored: T,
    private store: Store<T>,
  ) {}

  get value(): T {
    return { ...this.stored, ...this.sent, ...this.edits }
  }

  /** Takes over a copy that the native side has just answered. */
  receive(stored: T) {
    this.stored = stored
  }

  /** Answers, once no edit is left, whether all that were on their way were saved. */
  patch(fields: Partial<T>): Promise<boolean> {
    this.edits = { ...this.edits, ...fields }
    this.store.show(this.value)
    return (this.saving ??= this.saveAll())
  }

  /** Saves without delay what is on its way, and answers as `patch` does. */
  async flush(): Promise<boolean> {
    if (!this.saving) return true
    this.hurry = true
    this.wake()
    return this.saving
  }

  private async saveAll() {
    let saved = true
    while (Object.keys(this.edits).length > 0) {
      await this.pause(this.lastSave + pace - performance.now())
      this.lastSave = performance.now()
      this.sent = this.edits
      this.edits = {}
      try {
        await this.store.save(this.sent)
        this.stored = { ...this.stored, ...this.sent }
      } catch (error) {
        saved = false
        this.store.refused(error)
        this.stored = await this.store.load().catch(() => this.stored)
      }
      this.sent = {}
      this.store.show(this.value)
    }
    this.saving = undefined
    this.hurry = false
    return saved
  }

  private pause(time: number) {
    if (this.hurry || time <= 0) return
    return new Promise<void>(done => {
      this.wake = done
      setTimeout(done, time)
    })
  }
}
