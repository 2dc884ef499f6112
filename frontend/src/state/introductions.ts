import { create } from 'zustand'
import type { ViewId } from './ui'

// What a player is shown once: the welcome at the first start, and a card on each view.

const welcomedKey = 'xqv-onboarded'
const cardKey = (view: ViewId) => `xqv-tab-intro-${view}`

interface Introductions {
  /** Whether the welcome is open. */
  welcoming: boolean
  /** Views whose card was closed since the page was loaded. */
  dismissed: readonly ViewId[]
}

export const useIntroductions = create<Introductions>(() => ({ welcoming: false, dismissed: [] }))

const { setState: set } = useIntroductions

/** Who cannot be asked has seen it: better no introduction than one at every start. */
function wasShown(key: string) {
  try {
    return localStorage.getItem(key) !== null
  } catch {
    return true
  }
}

function store(change: () => void) {
  try {
    change()
  } catch {
    // It shows again at the next start.
  }
}

/** Who is new once stays so until the end of the welcome, which may be several starts away. */
const newKey = 'xqv-newcomer'

export const wasWelcomed = () => wasShown(welcomedKey)
export const isKnownNewcomer = () => wasShown(newKey)
export const rememberNewcomer = () => store(() => localStorage.setItem(newKey, '1'))
export const openWelcome = () => set({ welcoming: true })

export function endWelcome() {
  store(() => localStorage.setItem(welcomedKey, '1'))
  set({ welcoming: false })
}

export function replayIntroductions() {
  store(() => {
    const shown = Object.keys(localStorage).filter(key => key === welcomedKey || key.startsWith('xqv-tab-intro-'))
    shown.forEach(key => localStorage.removeItem(key))
  })
  set({ welcoming: true, dismissed: [] })
}

export const useCard = (view: ViewId) =>
  useIntroductions(({ welcoming, dismissed }) => !welcoming && !dismissed.includes(view) && !wasShown(cardKey(view)))

export function dismissCard(view: ViewId) {
  store(() => localStorage.setItem(cardKey(view), '1'))
  set(({ dismissed }) => ({ dismissed: [...dismissed, view] }))
}
