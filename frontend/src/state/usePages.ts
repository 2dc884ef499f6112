import { useCallback, useEffect, useRef, useState } from 'react'
import { failureOf, type Failure } from '../native/errors'
import type { Loaded } from './useNative'

export interface Pages<T> extends Loaded<readonly T[]> {
  /** Whether there may be more items than those in `value`. */
  more: boolean
  loadingMore: boolean
  moreError: Failure | undefined
  /** Does nothing while it is busy or when there is no more. */
  loadMore: () => Promise<void>
}

interface Options<T> {
  /** Everything that the answer depends on. */
  question: string
  /** Where it is asked. The items of an earlier question stay until the newer ones come, but not those of elsewhere. */
  place?: string
  ask: (offset: number) => Promise<readonly T[]>
  itemKey: (item: T) => string
  /** So many items are asked for at once. */
  pageSize?: number
}

interface Answer<T> {
  place: string
  /** undefined: none was answered yet. */
  question?: string
  value?: readonly T[]
  error?: Failure
  more: boolean
  /** Items move between the pages meanwhile: fewer may be held than were answered. */
  pagesAsked: number
  loadingMore: boolean
  moreError?: Failure
}

/** How long the user must have stopped typing before a question is asked. */
const pause = 250

/** Items that cannot be read are left out of a page; the last one is shorter than that. */
const mayGoOn = (page: readonly unknown[], pageSize: number) => page.length >= pageSize / 2

/**
 * The answer to a question that changes while the user types or filters, page by page. An answer that comes after its
 * question has changed is dropped. Nothing is kept when the view closes: for that there is `useNative`.
 */
export function usePages<T>({ question, place = '', ask, itemKey, pageSize = 20 }: Options<T>): Pages<T> {
  const nothing: Answer<T> = { place, more: false, pagesAsked: 0, loadingMore: false }
  const [stored, setAnswer] = useState(nothing)
  const answer = stored.place === place ? stored : nothing
  const loading = answer.question !== question
  const latest = useRef({ ask, itemKey, answer })
  useEffect(() => {
    latest.current = { ask, itemKey, answer }
  })

  const run = useRef(0)
  const drop = useCallback(() => ++run.current, [])
  const load = useCallback(async () => {
    const mine = drop()
    const put = (result: Partial<Answer<T>>) => {
      if (mine === run.current) setAnswer({ place, question, more: false, pagesAsked: 1, loadingMore: false, ...result })
    }
    try {
      const value = await latest.current.ask(0)
      put({ value, more: mayGoOn(value, pageSize) })
    } catch (error) {
      put({ error: failureOf(error) })
    }
  }, [drop, place, question, pageSize])

  const lastPlace = useRef<string>(undefined)
  useEffect(() => {
    const timer = setTimeout(() => void load(), lastPlace.current === place ? pause : 0)
    lastPlace.current = place
    return () => {
      clearTimeout(timer)
      drop()
    }
  }, [place, load, drop])

  const loadMore = useCallback(async () => {
    const { ask, itemKey, answer } = latest.current
    const { value: held, more, loadingMore, moreError, ...rest } = answer
    if (!held || !more || loadingMore || answer.question !== question) return
    const mine = drop()
    const put = (result: Partial<Answer<T>>) => {
      if (mine === run.current) setAnswer({ ...rest, value: held, more, loadingMore: false, ...result })
    }
    put({ loadingMore: true })
    try {
      const page = await ask(answer.pagesAsked * pageSize)
      const known = new Set(held.map(itemKey))
      const fresh = page.filter(item => !known.has(itemKey(item)))
      put({ value: [...held, ...fresh], more: mayGoOn(page, pageSize) && fresh.length > 0, pagesAsked: answer.pagesAsked + 1 })
    } catch (error) {
      put({ moreError: failureOf(error) })
    }
  }, [drop, question, pageSize])

  const reload = useCallback(() => {
    setAnswer({ place, more: false, pagesAsked: 0, loadingMore: false })
    return load()
  }, [place, load])
  const { value, error, more, loadingMore, moreError } = answer
  return { value, error: loading ? undefined : error, loading, more, loadingMore, moreError, loadMore, reload }
}
