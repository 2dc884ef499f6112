import type { Translate } from '../i18n/TranslationScope'
import type { Instance, QuickPlay } from '../native/records'
import type { Question } from '../parts/ask'

/** What commands need of the page's frame. All else they do with the stores, as the views do. */
export interface CommandContext {
  toast: (message: string) => void
  /** A text of the views, in the user's language. */
  say: Translate
  /** Asks what the button for the same thing asks; throws Told. */
  confirm: (question: Question) => Promise<void>
  play: (instance: Instance, target: QuickPlay | null) => void
  /** Moves to a version of a provider's pack, or checks the present one. Asks for files that the player has to download. */
  updatePack: (instance: Instance, versionId: string | null) => void
  open: (dialog: 'add-instance' | 'about') => void
  viewLog: (instanceId: string) => void
  /** Asks first when the selected instance has an account of its own; throws Told. */
  chooseAccount: (id: string) => Promise<void>
}
