import { useTranslate } from '../../i18n/TranslationScope'
import { fileSrc } from '../../native/files'
import type { SavedSkin, SkinLibraryView, SkinProfile } from '../../native/records'
import { call } from '../../native/transport'
import { moveToTrash } from '../../parts/moveToTrash'
import { sayError } from '../../state/say'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { askAgain, changeKnown, useKnown, useNative } from '../../state/useNative'
import { copyName, modelOf } from './skin'

export interface SkinAccount {
  id: string
  username: string
  /** Without a Microsoft session skins can be kept, but not worn. */
  session: 'microsoft' | 'expired' | 'offline'
}

const libraryKey = (accountId: string) => `skins:${accountId}`
const profileKey = (accountId: string) => `skin-profile:${accountId}`

/** What a view knows of an account's skins, asked anew. */
export const refreshSkins = (accountId: string) => Promise.all([libraryKey, profileKey].map(key => askAgain(key(accountId))))

/** The same as `useSkins` has, for an editor on top of the view. */
export const useKnownSkins = (accountId: string) => ({
  skins: useKnown<SkinLibraryView>(libraryKey(accountId)),
  profile: useKnown<SkinProfile>(profileKey(accountId)),
})

/** The address of a skin's texture that was just put on. */
export const wornTexture = ({ file }: SavedSkin) => `${fileSrc(file)}?v=${Date.now()}`

/** An account's skins and capes, what it wears now, and what can be done with them. */
export function useSkins({ id: accountId, username, session }: SkinAccount, onWorn: (texture: string) => void) {
  const t = useTranslate()
  const profile = useNative(session === 'offline' ? null : profileKey(accountId), () => call('skin_profile', { accountId }))
  // Asked again after the services, which may know that another skin was put on elsewhere.
  const library = useNative(libraryKey(accountId), () => call('seed_current_skin', { accountId }), profile.value)
  const skins = library.value?.skins ?? []
  const worn = skins.find(skin => skin.id === library.value?.selected)
  const capes = profile.value?.capes ?? []
  const capeUrl = (id: string | null) => capes.find(cape => cape.id === id)?.url ?? null
  const name = profile.value?.name || username || 'Player'
  const refresh = () => refreshSkins(accountId)

  return {
    skins,
    worn,
    capes,
    capeUrl,
    name,
    /** Why the saved skins cannot be told. */
    problem: library.error && sayError(library.error),
    /** The address of the texture that the player wears, as the services know it. */
    profileSkin: profile.value?.skin_url ?? null,
    shownSkin: worn ? fileSrc(worn.file) : (profile.value?.skin_url ?? null),
    shownModel: modelOf((worn ?? profile.value)?.model),
    shownCape: profile.value ? (capes.find(cape => cape.active)?.id ?? null) : (worn?.cape_id ?? null),
    apply: async (skin: SavedSkin) => {
      try {
        await call('apply_saved_skin', { accountId, skinId: skin.id })
        onWorn(wornTexture(skin))
        pushToast(t('skin.appliedSkin'), 'success')
      } catch (error) {
        showError(error)
      }
      await refresh()
    },
    duplicate: (skin: SavedSkin) =>
      call('duplicate_skin', { accountId, skinId: skin.id, name: copyName(skin.name, skins) }).then(refresh, showError),
    remove: (skin: SavedSkin) => {
      const removal = () => moveToTrash([skin], ({ id }, forGood) => call('delete_skin', { accountId, skinId: id, forGood }))
      const without = (all: SkinLibraryView) => ({ ...all, skins: all.skins.filter(({ id }) => id !== skin.id) })
      return changeKnown(libraryKey(accountId), without, removal).catch(showError).then(refresh)
    },
    download: async () => {
      const source = worn?.file ?? profile.value?.skin_url
      if (!source) return
      try {
        await call('export_skin', { source, name: worn?.name ?? `${name}-skin` })
        pushToast(t('skin.savedToDownloads'), 'success')
      } catch (error) {
        showError(error)
      }
    },
  }
}
