import type { Commands, Events } from './commands'
import { rememberCode } from './errors'

export { errorText } from './errors'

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

const isCoded = (error: unknown): error is { message: string; code?: string } =>
  typeof error === 'object' && error !== null && 'message' in error && !(error instanceof Error)

/** Rejects with the command's error text. */
export async function call<C extends keyof Commands>(
  name: C,
  ...[args]: Parameters<Commands[C]>
): Promise<ReturnType<Commands[C]>> {
  if (!window.native) throw 'the launcher window is missing'
  try {
    return (await window.native.call(name, args ?? {})) as ReturnType<Commands[C]>
  } catch (error) {
    if (!isCoded(error)) throw error
    rememberCode(error.message, error.code)
    throw error.message
  }
}

/** Returns the function that ends the subscription. */
export function on<E extends keyof Events>(event: E, handler: (payload: Events[E]) => void): () => void {
  return window.native?.on(event, payload => handler(payload as Events[E])) ?? (() => {})
}
