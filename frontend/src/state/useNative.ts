import { useCallback, useEffect, useState } from 'react'
import { create } from 'zustand'
import { failureOf, type Failure } from '../native/errors'

interface Answer {
  value?: unknown
  error?: Failure | undefined
  loading: boolean
  /** The number of the last load. */
  load: number
}

/** Answers that were loaded once, for as long as the page lives. */
const useCaches = create<Record<string, Answer | undefined>>(() => ({}))
/** Counts what was ever asked. */
let loads = 0
const questions = new Map<string, () => Promise<unknown>>()
/** The last change of each answer, which ends after all earlier ones. */
const changes = new Map<string, Promise<unknown>>()

/** Asks once nothing changes the answer, and anew when something has changed it meanwhile: it may show either state. */
export async function askSteadily<T>(key: string, ask: () => Promise<T>): Promise<T> {
  for (;;) {
    const change = changes.get(key)
    await change?.catch(() => {})
    const value = await ask()
    if (change === changes.get(key)) return value
  }
}

async function load(key: string) {
  const load = ++loads
  useCaches.setState(all => ({ [key]: { ...all[key], loading: true, load } }))
  const put = (answer: Partial<Answer>) =>
    useCaches.setState(all => (all[key]?.load === load ? { [key]: { ...all[key], ...answer } } : all))
  try {
    put({ value: await askSteadily(key, questions.get(key)!), error: undefined, loading: false })
  } catch (error) {
    put({ error: failureOf(error), loading: false })
  }
}

/** The last answer that came, if any. */
export const lastKnown = <T>(key: string) => useCaches.getState()[key]?.value as T | undefined

/** The same, for what shows beside the view that asks. */
export const useKnown = <T>(key: string) => useCaches(all => all[key]?.value) as T | undefined

/** Changes how a known answer shows. */
export const editKnown = <T>(key: string, edit: (value: T) => T) =>
  useCaches.setState(all => {
    const known = all[key]
    return known?.value === undefined ? all : { [key]: { ...known, value: edit(known.value as T) } }
  })

/** Shows a change of an answer at once, while the native side makes it, after those that were begun before. */
export function changeKnown<T, R>(key: string, show: (value: T) => T, make: () => Promise<R>): Promise<R> {
  const before = changes.get(key)
  const change = (async () => {
    await before?.catch(() => {})
    return make()
  })()
  changes.set(key, change)
  editKnown(key, show)
  return change
}

/** Asks once more what a view has asked, after something else has changed the answer. */
export async function askAgain(key: string) {
  if (questions.has(key)) await load(key)
}

/** Drops all that was answered about an instance: another one may come to have its id. */
export function forgetKnown(instanceId: string) {
  const keys = [...questions.keys()].filter(key => key.split(':')[1] === instanceId)
  keys.forEach(key => questions.delete(key))
  useCaches.setState(Object.fromEntries(keys.map(key => [key, undefined])))
}

export interface Loaded<T> {
  /** The last answer; it stays while a newer one is on its way and after a failure. */
  value: T | undefined
  error: Failure | undefined
  loading: boolean
  reload: () => Promise<void>
}

/**
 * Asks once for each new key, which must name everything that the question depends on, as in `worlds:${instance.id}`.
 * An answer only ever shows under its own key. With null nothing is asked. It is asked again when `since` changes: after
 * a game, for example.
 */
export function useNative<T>(key: string | null, ask: () => Promise<T>, since?: unknown): Loaded<T> {
  const answer = useCaches(all => (key === null ? undefined : all[key]))
  const [shown, setShown] = useState({ key, loads })
  if (shown.key !== key) setShown({ key, loads })
  useEffect(() => {
    if (key !== null) questions.set(key, ask)
  })
  const reload = useCallback(async () => {
    if (key !== null) await askAgain(key)
  }, [key])
  useEffect(() => void reload(), [reload, since])
  return {
    value: answer?.value as T | undefined,
    error: answer?.error,
    loading: key !== null && (answer === undefined || answer.loading || answer.load <= shown.loads), // or asked before it shows
    reload,
  }
}
