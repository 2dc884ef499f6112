import { vi } from 'vitest'
import type { Commands, Events } from '../src/native/commands'

type Answers = { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown }

/** Puts answers behind `window.native` for a test. Other commands are refused. */
export function stubNative(answers: Answers) {
  const handlers = new Map<string, (payload: unknown) => void>()
  const call = vi.fn(async (name: string, args: object): Promise<unknown> => {
    const answer = answers[name as keyof Commands] as ((args: object) => unknown) | undefined
    if (!answer) throw `no answer for ${name}`
    return answer(args)
  })
  window.native = {
    call,
    on(event, handler) {
      handlers.set(event, handler)
      return () => void handlers.delete(event)
    },
  }
  return {
    answers,
    emit: <E extends keyof Events>(event: E, payload: Events[E]) => handlers.get(event)?.(payload),
    /** The arguments of each call of a command so far. */
    calls: <C extends keyof Commands>(name: C) =>
      call.mock.calls.filter(([called]) => called === name).map(([, args]) => args as Parameters<Commands[C]>[0]),
  }
}

export function deferred<T>() {
  let resolve!: (value: T) => void
  let reject!: (reason: unknown) => void
  const promise = new Promise<T>((yes, no) => {
    resolve = yes
    reject = no
  })
  return { promise, resolve, reject }
}
