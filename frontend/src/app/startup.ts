import { failureOf } from '../native/errors'
import { call } from '../native/transport'
import { receiveAccounts } from '../state/accounts'
import { defaultInstanceId, receiveInstances, showSelected, shownInstances } from '../state/instances'
import { join } from '../state/operations'
import { say } from '../state/say'
import { receiveSettings } from '../state/settings'
import { greetNewcomer } from './onboarding'
import { showError } from '../state/ui'

let finish = () => {}

/** Settled once the views have what they need. What another program asks for waits for it. */
export const sharedIsLoaded = new Promise<void>(done => (finish = done))

/** Loads what all views share. Each part stands alone: one that cannot be read leaves the others usable. */
export async function loadShared() {
  const problems: unknown[] = []
  const report = (error: unknown) => void problems.push(error)
  const [instances, settings, accounts] = await Promise.all([
    call('get_instances').catch(report),
    call('get_settings').catch(error => {
      report(error)
      return call('default_settings').catch(report)
    }),
    call('get_accounts').catch(report),
    // At once: the end of a game that is reported after this answer must find it here.
    call('get_running').then(running => running.forEach(id => join('running', id)), report),
  ])
  if (instances) receiveInstances(instances)
  if (accounts) receiveAccounts(accounts)
  if (settings) receiveSettings(settings) // last, since the views wait for it
  const last = shownInstances().find(instance => instance.id === settings?.selected_instance)
  showSelected(last?.id ?? defaultInstanceId())
  if (settings && accounts && instances) greetNewcomer().catch(() => {})
  finish()
  const unreadable = await call('unreadable_instances').catch(() => [])
  if (unreadable.length > 0) problems.push(say('page.unreadableInstances', { count: unreadable.length }), ...unreadable)
  const [first, ...others] = problems.map(failureOf)
  if (!first) return
  const message = [first, ...others].map(problem => problem.message).join('\n') // they name the files
  showError({ message, code: others.every(({ code }) => code === first.code) ? first.code : undefined })
}
