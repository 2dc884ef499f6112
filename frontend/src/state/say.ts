import { explain } from '../i18n/explain'
import { translate, type TextKey, type Values } from '../i18n/translate'
import { failureOf } from '../native/errors'
import { getSettings } from './settings'

/** A text in the language of this moment, for code outside of components. */
export function say(key: TextKey, vars?: Values) {
  const settings = getSettings()
  return translate(key, { locale: settings?.locale, pseudo: settings?.pseudo_localize, vars })
}

/** An error in the player's words, where there are any. */
export function sayError(error: unknown) {
  const failure = failureOf(error)
  const explanation = explain(failure)
  return explanation ? say(explanation) : failure.message
}
