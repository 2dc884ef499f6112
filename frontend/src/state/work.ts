import { call } from '../native/transport'
import { removeToast, upsertProgressToast, useToasts } from './toasts'

/** Ends work of which the user knows already how it ended. */
export class Told extends Error {}

/** Shows a message for as long as the work goes on. The user can cancel it there, by the native side's name for it; it then throws Told. */
export async function showWork<T>(operation: string, message: string, work: () => Promise<T>) {
  // It is under way: this one is refused, and must not take the other one's message along.
  if (useToasts.getState().toasts.some(toast => toast.key === operation)) return work()
  let cancelled = false
  upsertProgressToast(operation, message, null, () => {
    cancelled = true
    call('cancel_op', { instanceId: operation }).catch(() => {})
  })
  try {
    return await work()
  } catch (error) {
    throw cancelled ? new Told() : error
  } finally {
    removeToast(operation)
  }
}
