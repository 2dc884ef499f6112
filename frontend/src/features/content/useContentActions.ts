import { useMemo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ContentUpdate, InstalledMod } from '../../native/records'
import { call } from '../../native/transport'
import { downloadByHand } from '../../parts/manual-downloads/downloadByHand'
import { moveToTrash } from '../../parts/moveToTrash'
import { changeMods, displayName, modKey, reasonsOf } from '../../state/installedMods'
import { pushToast } from '../../state/toasts'
import { clearError, showError } from '../../state/ui'

/** What can be done with an instance's content. Where it fails, the list shows what is there. */
export function useContentActions(instanceId: string, reload: () => Promise<void>) {
  const t = useTranslate()
  const [updating, setUpdating] = useState(false)
  const actions = useMemo(() => {
    /** `edit` answers a mod as it becomes, or nothing for one that goes; `make` does it to those that are there. */
    async function change(
      mods: readonly InstalledMod[],
      edit: (mod: InstalledMod) => InstalledMod[],
      make: (mods: readonly InstalledMod[]) => Promise<unknown>,
    ) {
      const changed = new Set(mods.map(modKey))
      const paths = new Set(mods.map(mod => mod.path))
      let shared = false // the pack and the player have a file of this name, of which only one can be on
      const show = (all: InstalledMod[]) => {
        shared = all.some(mod => paths.has(mod.path) && !changed.has(modKey(mod)))
        return all.flatMap(mod => (changed.has(modKey(mod)) ? edit(mod) : mod))
      }
      try {
        await changeMods(instanceId, show, async () => {
          const there = new Set((await call('list_mods', { instanceId })).map(modKey)) // the player's list may be old
          await make(mods.filter(mod => there.has(modKey(mod))))
          const gone = mods.filter(mod => !there.has(modKey(mod)))
          if (gone.length > 0) throw t('ui.gone', { names: gone.map(displayName).join(', '), count: gone.length })
        })
        if (shared) await reload()
      } catch (error) {
        showError(error)
        await reload()
      }
    }
    return {
      setEnabled: (mods: readonly InstalledMod[], enabled: boolean) =>
        change(mods, mod => [{ ...mod, enabled }], async there => {
          for (const { path } of there) await call('set_content_enabled', { instanceId, path, enabled })
        }),
      remove: (mods: readonly InstalledMod[]) =>
        change(mods, () => [], there => moveToTrash(there, ({ path }, forGood) => call('remove_content', { instanceId, path, forGood }))),
      async update(updates: ContentUpdate[]) {
        const blocked = new Map(updates.flatMap(update => update.blocked.map(file => [file.id, file]))) // several may require the same
        const manualMods = await downloadByHand(t('mods.updateModsTitle'), [...blocked.values()])
        if (!manualMods) return
        setUpdating(true)
        clearError()
        try {
          const { updated, failed } = await call('update_selected_content', { instanceId, keys: updates.map(update => update.key), manualMods })
          if (failed.length > 0) showError(`${t('mods.notUpdated', { count: failed.length })}\n${reasonsOf(failed)}`)
          if (updated.length + failed.length === 0) pushToast(t('mods.upToDate')) // it was done, or they are gone
          if (updated.length > 0) pushToast(t('mods.updatedMods', { count: updated.length, names: updated.join(', ') }), 'success')
        } catch (error) {
          showError(error)
        }
        await reload()
        setUpdating(false)
      },
    }
  }, [instanceId, reload, t])
  return { ...actions, updating }
}
