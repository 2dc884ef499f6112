import { call, errorText } from '../native/transport'
import { receiveAccounts } from '../state/accounts'
import { defaultInstanceId, receiveInstances, showSelected, shownInstances } from '../state/instances'
import { join } from '../state/operations'
import { receiveSettings } from '../state/settings'
import { showError } from '../state/ui'

/** Loads what all views share. The view guards act once the settings are there, so they come last. */
export async function loadShared() {
  try {
    const [instances, settings, accounts] = await Promise.all([
      call('get_instances'),
      call('get_settings'),
      call('get_accounts'),
      // At once: the end of a game that is reported after this answer must find it here.
      call('get_running').then(running => running.forEach(id => join('running', id))),
    ])
    receiveInstances(instances)
    receiveAccounts(accounts)
    receiveSettings(settings)
    const last = shownInstances().find(instance => instance.id === settings.selected_instance)
    showSelected(last?.id ?? defaultInstanceId())
    const unreadable = await call('unreadable_instances')
    if (unreadable.length > 0) showError(unreadable.join('\n'))
  } catch (error) {
    showError(errorText(error))
  }
}
