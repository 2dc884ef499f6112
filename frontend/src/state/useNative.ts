import { useCallback, useEffect, useRef } from 'react'
import { create } from 'zustand'
import { failureOf, type Failure } from '../native/errors'

interface Answer {
  value?: unknown
  error?: Failure | undefined
  loading: boolean
}

/** Answers that were loaded once, for as long as the page lives. */
const useCaches = create<Record<string, Answer>>(() => ({}))
const latest = new Map<string, symbol>()
const questions = new Map<string, () => Promise<unknown>>()

async function load(key: string, ask: () => Promise<unknown>) {
  questions.set(key, ask)
  const mine = Symbol()
  latest.set(key, mine)
  const put = (answer: Answer) => {
    if (latest.get(key) === mine) useCaches.setState(all => ({ [key]: { ...all[key], ...answer } }))
  }
  put({ loading: true })
  try {
    put({ value: await ask(), error: undefined, loading: false })
  } catch (error) {
    put({ error: failureOf(error), loading: false })
  }
}

/** Changes an answer ahead of the native side, which was told to do the same. */
export const changeKnown = <T>(key: string, change: (value: T) => T) =>
  useCaches.setState(all => (all[key]?.value === undefined ? all : { [key]: { ...all[key], value: change(all[key].value as T) } }))

/** Asks once more what a view has asked, after something else has changed the answer. */
export async function askAgain(key: string) {
  const ask = questions.get(key)
  if (ask) await load(key, ask)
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
  const question = useRef(ask)
  useEffect(() => {
    question.current = ask
  })
  const reload = useCallback(async () => {
    if (key !== null) await load(key, question.current)
  }, [key])
  useEffect(() => void reload(), [reload, since])
  return {
    value: answer?.value as T | undefined,
    error: answer?.error,
    loading: key !== null && (answer?.loading ?? true),
    reload,
  }
}
