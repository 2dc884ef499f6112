import { refreshSkins, wornTexture } from '../features/skins/useSkins'
import type { Account, SavedSkin, SkinProfile } from '../native/records'
import { call } from '../native/transport'
import { moveToTrash } from '../parts/moveToTrash'
import { removeAccount, skinWorn, startMicrosoftLogin, useAccounts } from '../state/accounts'
import { showView } from '../state/ui'
import { Told } from '../state/work'
import type { Argument, Command } from './grammar'
import { findByName, microsoftAccount, suggest, type Kind } from './lookups'

const skinKind: Kind<SavedSkin> = { what: 'skin', name: ({ name }) => name, id: ({ id }) => id }
const capeKind: Kind<SkinProfile['capes'][number]> = { what: 'cape', name: ({ name }) => name, id: ({ id }) => id }
const accountKind: Kind<Account> = { what: 'account', name: ({ username }) => username, id: ({ id }) => id }

const skinArgument: Argument = {
  name: 'skin',
  required: true,
  description: 'saved skin name',
  async suggest() {
    const { skins, selected } = await call('list_skins', { accountId: microsoftAccount().id })
    return suggest(skinKind, skins, ({ id, model }) => (id === selected ? 'active' : model))
  },
}

async function findSkin(text: string) {
  const accountId = microsoftAccount().id
  const { skins } = await call('list_skins', { accountId })
  return { accountId, skin: findByName(skinKind, skins, text) }
}

export const skinCommands: Command[] = [
  {
    path: ['skin', 'list'],
    group: 'Skin',
    summary: 'Show saved skins',
    keywords: 'appearance presets ls browse',
    async run() {
      const { skins } = await call('list_skins', { accountId: microsoftAccount().id })
      showView('skin')
      return `${skins.length} saved skin${skins.length === 1 ? '' : 's'}`
    },
  },
  {
    path: ['skin', 'apply'],
    group: 'Skin',
    summary: 'Apply a saved skin',
    keywords: 'wear use set equip',
    args: [skinArgument],
    async run(get) {
      const { accountId, skin } = await findSkin(get('skin'))
      await call('apply_saved_skin', { accountId, skinId: skin.id })
      skinWorn(accountId, wornTexture(skin))
      void refreshSkins(accountId)
      return `Applied ${skin.name}.`
    },
  },
  {
    path: ['skin', 'delete'],
    group: 'Skin',
    summary: 'Delete a saved skin',
    keywords: 'remove',
    args: [skinArgument],
    async run(get) {
      const { accountId, skin } = await findSkin(get('skin'))
      await moveToTrash([skin], ({ id }, forGood) => call('delete_skin', { accountId, skinId: id, forGood }))
      void refreshSkins(accountId)
      return `Deleted ${skin.name}.`
    },
  },
  {
    path: ['skin', 'cape'],
    group: 'Skin',
    summary: "Equip a cape (or 'none')",
    keywords: 'cloak back',
    args: [
      {
        name: 'cape',
        required: true,
        description: "cape name or 'none'",
        async suggest() {
          const { capes } = await call('skin_profile', { accountId: microsoftAccount().id })
          return [{ value: 'none' }, ...suggest(capeKind, capes, ({ active }) => (active ? 'active' : ''))]
        },
      },
    ],
    async run(get) {
      const accountId = microsoftAccount().id
      const none = get('cape').trim().toLowerCase() === 'none'
      const cape = none ? null : findByName(capeKind, (await call('skin_profile', { accountId })).capes, get('cape'))
      await call('set_cape', { accountId, capeId: cape?.id ?? null })
      void refreshSkins(accountId)
      return cape ? `Equipped ${cape.name}.` : 'Cape removed.'
    },
  },
]

const store = () => useAccounts.getState().accounts

const accountArgument: Argument = {
  name: 'account',
  required: true,
  description: 'account username',
  suggest: () => suggest(accountKind, store().accounts, ({ id, kind }) => (id === store().selected ? 'active' : kind)),
}

export const accountCommands: Command[] = [
  {
    path: ['account', 'list'],
    group: 'Account',
    summary: 'List accounts',
    keywords: 'profiles users ls',
    run() {
      const { accounts, selected } = store()
      return accounts.map(({ id, username }) => username + (id === selected ? ' *' : '')).join(', ') || 'No accounts.'
    },
  },
  {
    path: ['account', 'select'],
    group: 'Account',
    summary: 'Switch active account',
    keywords: 'use switch active',
    args: [accountArgument],
    async run(get, { chooseAccount }) {
      const { id, username } = findByName(accountKind, store().accounts, get('account'))
      await chooseAccount(id)
      if (store().selected !== id) throw new Told()
      return `Now playing as ${username}.`
    },
  },
  {
    path: ['account', 'login'],
    group: 'Account',
    summary: 'Sign in with Microsoft',
    keywords: 'add microsoft msa signin',
    run: startMicrosoftLogin,
  },
  {
    path: ['account', 'remove'],
    group: 'Account',
    summary: 'Remove an account',
    keywords: 'delete signout logout',
    args: [accountArgument],
    async run(get) {
      const { id, username } = findByName(accountKind, store().accounts, get('account'))
      await removeAccount(id)
      if (store().accounts.some(account => account.id === id)) throw new Told()
      return `Removed ${username}.`
    },
  },
]
