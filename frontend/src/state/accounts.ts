import { create } from 'zustand'
import { failureOf, type Failure } from '../native/errors'
import type { AccountStatus, AccountStore } from '../native/records'
import { call } from '../native/transport'
import { showError } from './ui'

export type SignIn =
  | { status: 'starting' }
  | { status: 'code'; user_code: string; verification_uri: string; message: string }
  | { status: 'error'; error: Failure }

interface Accounts {
  accounts: AccountStore
  /** The Microsoft sign-in under way; null hides its dialog. */
  signIn: SignIn | null
  /** The last known state of each Microsoft account's session, by account id. */
  statuses: Record<string, AccountStatus>
  /** Whether the sessions are being checked. */
  checking: boolean
  /** Raised when a skin was applied, so that pictures of faces load again. */
  avatarVersion: number
  /** The address of the current skin's texture, by account id. */
  faceTextures: Record<string, string>
}

export const useAccounts = create<Accounts>(() => ({
  accounts: { accounts: [], selected: null },
  signIn: null,
  statuses: {},
  checking: false,
  avatarVersion: 0,
  faceTextures: {},
}))

const { getState: get, setState: set } = useAccounts

/** The account that plays unless an instance says otherwise. */
export const activeAccount = ({ accounts, selected }: AccountStore) =>
  accounts.find(account => account.id === selected) ?? accounts[0]

const microsoftIds = () =>
  get().accounts.accounts.filter(account => account.kind === 'microsoft').map(account => account.id)

export function receiveAccounts(accounts: AccountStore) {
  const before = microsoftIds().join()
  set({ accounts })
  if (microsoftIds().join() !== before) void checkSessions()
  void loadFaceTexture()
}

let lastCheck = 0

/** Asks for the state of every Microsoft session. An account whose state cannot be told keeps the last one. */
export async function checkSessions() {
  const check = ++lastCheck
  const ask = async (id: string) => {
    const status = await call('account_status', { id }).catch(() => null)
    if (status && check === lastCheck) set(({ statuses }) => ({ statuses: { ...statuses, [id]: status } }))
  }
  set({ checking: true })
  await Promise.all(microsoftIds().map(ask))
  if (check === lastCheck) set({ checking: false })
}

export const setSignIn = (signIn: SignIn | null) => set({ signIn })

export function startMicrosoftLogin() {
  setSignIn({ status: 'starting' })
  call('start_microsoft_login').catch(error => setSignIn({ status: 'error', error: failureOf(error) }))
}

export const selectAccount = (id: string) => call('select_account', { id }).then(receiveAccounts, showError)
export const removeAccount = (id: string) => call('remove_account', { id }).then(receiveAccounts, showError)

/** Answers whether there is such an account now. */
export async function addOfflineAccount(username: string) {
  try {
    receiveAccounts(await call('add_offline_account', { username }))
    return true
  } catch (error) {
    showError(error)
    return false
  }
}

export function setFaceTexture(accountId: string, url: string | null) {
  const { [accountId]: old, ...others } = get().faceTextures
  if ((url || undefined) !== old) set({ faceTextures: url ? { ...others, [accountId]: url } : others })
}

/** An account wears another skin: pictures of its face change. */
export function skinWorn(accountId: string, texture: string) {
  setFaceTexture(accountId, texture)
  set(({ avatarVersion }) => ({ avatarVersion: avatarVersion + 1 }))
}

async function loadFaceTexture() {
  const account = activeAccount(get().accounts)
  if (account?.kind !== 'microsoft' || get().faceTextures[account.id]) return
  const profile = await call('skin_profile', { accountId: account.id }).catch(() => null)
  if (profile?.skin_url) setFaceTexture(account.id, profile.skin_url)
}
