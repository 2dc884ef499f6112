import { explain } from '../i18n/explain'
import { translate, type TextKey, type Values } from '../i18n/translate'
import { getSettings } from '../state/settings'

/** A text in the language of this moment, for code outside of components. */
export function say(key: TextKey, vars?: Values) {
  const settings = getSettings()
  return translate(key, { locale: settings?.locale, pseudo: settings?.pseudo_localize, vars })
}

/** An error in the player's words, where there are any. */
export function sayError(error: string) {
  const explanation = explain(error)
  return explanation ? say(explanation) : error
}
