import { create } from 'zustand'
import type { AccountStore } from '../native/records'
import { call, errorText } from '../native/transport'
import { showError } from './ui'

export type SignIn =
  | { status: 'starting' }
  | { status: 'code'; user_code: string; verification_uri: string; message: string }
  | { status: 'error'; message: string }

interface Accounts {
  accounts: AccountStore
  /** The Microsoft sign-in under way; null hides its dialog. */
  signIn: SignIn | null
  /** Raised when the sessions of all accounts should be checked again. */
  recheck: number
  /** Raised when a skin was applied, so that pictures of faces load again. */
  avatarVersion: number
  /** The address of the current skin's texture, by account id. */
  faceTextures: Record<string, string>
}

export const useAccounts = create<Accounts>(() => ({
  accounts: { accounts: [], selected: null },
  signIn: null,
  recheck: 0,
  avatarVersion: 0,
  faceTextures: {},
}))

const { getState: get, setState: set } = useAccounts

/** The account that plays unless an instance says otherwise. */
export const activeAccount = ({ accounts, selected }: AccountStore) =>
  accounts.find(account => account.id === selected) ?? accounts[0]

export function receiveAccounts(accounts: AccountStore) {
  set({ accounts })
  void loadFaceTexture()
}

export const setSignIn = (signIn: SignIn | null) => set({ signIn })
export const recheckAccounts = () => set(({ recheck }) => ({ recheck: recheck + 1 }))

export function startMicrosoftLogin() {
  setSignIn({ status: 'starting' })
  call('start_microsoft_login').catch(error => setSignIn({ status: 'error', message: errorText(error) }))
}

export const selectAccount = (id: string) => call('select_account', { id }).then(receiveAccounts, () => {})
export const removeAccount = (id: string) =>
  call('remove_account', { id }).then(receiveAccounts, error => showError(errorText(error)))
export const addOfflineAccount = (username: string) =>
  call('add_offline_account', { username }).then(receiveAccounts, error => showError(errorText(error)))

export function setFaceTexture(accountId: string, url: string | null) {
  const { [accountId]: old, ...others } = get().faceTextures
  if ((url || undefined) !== old) set({ faceTextures: url ? { ...others, [accountId]: url } : others })
}

async function loadFaceTexture() {
  const account = activeAccount(get().accounts)
  if (account?.kind !== 'microsoft' || get().faceTextures[account.id]) return
  const profile = await call('skin_profile', { accountId: account.id }).catch(() => null)
  if (profile?.skin_url) setFaceTexture(account.id, profile.skin_url)
}
