import { beforeEach, expect, test, vi } from 'vitest'
import { deferred, stubNative } from '../../dev/stubNative'
import type { Account, AccountStatus } from '../native/records'
import { addOfflineAccount, checkSessions, receiveAccounts, useAccounts } from './accounts'
import { useUi } from './ui'

const offline: Account = { id: 'o', username: 'Juniper', uuid: '', kind: 'offline' }
const microsoft: Account = { id: 'm', username: 'PlayerOne', uuid: '', kind: 'microsoft' }

beforeEach(() => useAccounts.setState(useAccounts.getInitialState()))

test('sessions are checked when Microsoft accounts come or go, and a late answer does not replace a newer one', async () => {
  const first = deferred<AccountStatus>()
  const native = stubNative({ account_status: () => first.promise, skin_profile: () => null })
  receiveAccounts({ accounts: [offline, microsoft], selected: 'o' })
  receiveAccounts({ accounts: [offline, microsoft], selected: 'm' })
  expect(native.calls('account_status')).toEqual([{ id: 'm' }])
  expect(useAccounts.getState().checking).toBe(true)

  native.answers.account_status = () => 'ok'
  await checkSessions()
  first.resolve('needs_relogin')
  await vi.waitFor(() => expect(useAccounts.getState()).toMatchObject({ statuses: { m: 'ok' }, checking: false }))
})

test('a refused offline name is reported and leaves the accounts alone', async () => {
  stubNative({
    add_offline_account: () => {
      throw 'bad name'
    },
  })
  expect(await addOfflineAccount('?')).toBe(false)
  expect(useUi.getState().error?.message).toBe('bad name')
  expect(useAccounts.getState().accounts.accounts).toEqual([])
})
