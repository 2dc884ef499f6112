import { act, createElement, Fragment, type ReactElement } from 'react'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'
import { useUi } from '../src/state/ui'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

/**
 * Shows something for the length of a test, as a user would have it. Controls are named by their label or text.
 * Answers what shows it again with other inputs.
 */
export async function showPage(element: ReactElement) {
  const place = document.body.appendChild(document.createElement('div'))
  const root = createRoot(place)
  const show = (shown: ReactElement) => act(async () => root.render(shown))
  await show(element)
  onTestFinished(() => {
    act(() => root.unmount())
    place.remove()
  })
  return show
}

/** The dialogs that belong to the page as a whole, for views that open some. */
export const OpenDialogs = () => useUi(ui => ui.dialogs).map(({ id, content }) => createElement(Fragment, { key: id }, content))

/** What the player is told of the last thing that failed. */
export const lastError = () => useUi.getState().error?.message

export function control(name: string) {
  const named = (one: Element) =>
    [one.textContent, one.getAttribute('aria-label'), labelOf(one)].some(text => text?.trim() === name)
  const all = [...document.querySelectorAll<HTMLElement>('button, input, textarea, [role=option]')].filter(named)
  const found = all.find(one => !one.closest('[inert]')) ?? all[0]
  if (!found) throw new Error(`nothing is called "${name}"`)
  return found
}

const labelOf = (one: Element) =>
  (document.getElementById(one.getAttribute('aria-labelledby') ?? '') ?? one.closest('label'))?.textContent

export const press = (name: string) => act(async () => control(name).click())

/** Types the text in place of what a field holds, and leaves the field. */
export async function enter(name: string, text: string) {
  const field = control(name) as HTMLInputElement | HTMLTextAreaElement
  await act(async () => {
    field.focus()
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text)
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await act(async () => field.blur())
}
