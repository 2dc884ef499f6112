import { call } from '../native/transport'
import { say } from './say'
import { showError } from './ui'

/** Opens the address in the system's browser. Where none opens, the player can copy it. */
export const openExternal = (url: string) => void call('open_url', { url }).catch(() => showError(say('page.error.noBrowser', { url })))
