import type { Commands, Events } from './commands'

/** What the window gives the page. In a plain browser it is missing, or a stand-in during development. */
interface Native {
  call(name: string, args: object): Promise<unknown>
  on(event: string, handler: (payload: unknown) => void): () => void
}
declare global {
  interface Window {
    native?: Native
  }
}

export const isDesktopShell = () => window.native !== undefined

/** Rejects with a Failure. */
export async function call<C extends keyof Commands>(
  name: C,
  ...[args]: Parameters<Commands[C]>
): Promise<ReturnType<Commands[C]>> {
  if (!window.native) throw 'the launcher window is missing'
  return (await window.native.call(name, args ?? {})) as ReturnType<Commands[C]>
}

/** Returns the function that ends the subscription. */
export function on<E extends keyof Events>(event: E, handler: (payload: Events[E]) => void): () => void {
  return window.native?.on(event, payload => handler(payload as Events[E])) ?? (() => {})
}
