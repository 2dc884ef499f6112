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

/** Rejects with the command's error text. */
export async function call<C extends keyof Commands>(
  name: C,
  ...[args]: Parameters<Commands[C]>
): Promise<ReturnType<Commands[C]>> {
  if (!window.native) throw 'the launcher window is missing'
  return (await window.native.call(name, args ?? {})) as ReturnType<Commands[C]>
}

/** What a rejected call says. Much that is no modpack fails with the core's modpack error, whose name helps nobody. */
export const errorText = (error: unknown) =>
  (error instanceof Error ? error.message : String(error)).replace(/^modpack error: /, '')

/** Returns the function that ends the subscription. */
export function on<E extends keyof Events>(event: E, handler: (payload: Events[E]) => void): () => void {
  return window.native?.on(event, payload => handler(payload as Events[E])) ?? (() => {})
}
