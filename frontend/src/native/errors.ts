/** How the native side says what failed. The code tells what kind of error it is, where the page has words of its own for it. */
export interface Failure {
  message: string
  code?: string | null | undefined
}

const isFailure = (error: unknown): error is Failure => typeof error === 'object' && error !== null && 'message' in error

/** What anything thrown says. Much that is no modpack fails with the core's modpack error, whose name helps nobody. */
export function failureOf(error: unknown): Failure {
  const { message, code } = isFailure(error) ? error : { message: String(error) }
  return { message: message.replace(/^modpack error: /, ''), code }
}
