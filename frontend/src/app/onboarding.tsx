import type { OnboardingFlow } from '../features/onboarding/OnboardingFlow'
import { addOfflineAccount, startMicrosoftLogin, useAccounts } from '../state/accounts'
import { useInstances } from '../state/instances'
import { endWelcome, isKnownNewcomer, openWelcome, rememberNewcomer, replayIntroductions, useIntroductions, wasWelcomed } from '../state/introductions'
import { patchSettings, useSettings } from '../state/settings'
import { showView, useUi } from '../state/ui'
import { openAddInstance } from './packDialogs'

let Flow: typeof OnboardingFlow | undefined
const load = async () => void ({ OnboardingFlow: Flow } = await import('../features/onboarding/OnboardingFlow'))

/** Who has neither accounts nor instances is new here. A link that brought them goes first. */
export async function greetNewcomer() {
  const { accounts } = useAccounts.getState().accounts
  if (wasWelcomed() || accounts.length > 0) return
  if (!isKnownNewcomer() && useInstances.getState().instances.some(({ featured }) => !featured)) return
  rememberNewcomer()
  await load()
  if (useUi.getState().dialogs.length === 0) openWelcome()
}

export async function replayTour() {
  await load()
  showView('play')
  replayIntroductions()
}

export function Onboarding() {
  const open = useIntroductions(state => state.welcoming)
  const settings = useSettings(state => state.settings)
  const accounts = useAccounts(state => state.accounts)
  if (!open || !settings || !Flow) return null
  return (
    <Flow
      settings={settings}
      accounts={accounts}
      onPatch={fields => void patchSettings(fields)}
      onMicrosoftLogin={startMicrosoftLogin}
      onAddOffline={addOfflineAccount}
      onOpenImport={() => openAddInstance({ importOnly: true })}
      onFinish={endWelcome}
    />
  )
}
