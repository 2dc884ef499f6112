import { useMemo } from 'react'
import { useTranslate, type Translate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { copyText } from '../../native/links'
import type { WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { moveToTrash } from '../../parts/moveToTrash'
import { toggleStar } from '../../state/stars'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { changeKnown } from '../../state/useNative'
import { showWork } from '../../state/work'

export type WorldAct = ReturnType<typeof worldActions>

/** The worlds that are being packed: the native side packs each once at a time. */
const packing = new Set<string>()

/** What can be done with a world, with the toasts that tell of it. What may fail answers whether it was done. */
export function worldActions(t: Translate, instanceId: string, reload: () => Promise<void>, onRemoved: (folder: string) => void) {
  const list = `worlds:${instanceId}`

  /** Backing up and exporting take as long as the world is large. */
  async function pack(world: WorldInfo, doing: TextKey, work: () => Promise<string>) {
    const operation = `world:${instanceId}:${world.folder}`
    if (packing.has(operation)) {
      pushToast(t('worlds.busy', { name: world.name }))
      return false
    }
    packing.add(operation)
    try {
      pushToast(await showWork(operation, t(doing, { name: world.name }), work), 'success')
      return true
    } catch (error) {
      showError(error)
      return false
    } finally {
      packing.delete(operation)
    }
  }
  return {
    star(world: WorldInfo) {
      void toggleStar(list, world, ({ folder }) => folder === world.folder, { instanceId, kind: 'worlds', key: world.folder })
    },
    backUp: (world: WorldInfo) =>
      pack(world, 'worlds.backingUp', async () => {
        await call('backup_world', { instanceId, world: world.folder })
        return t('worlds.backedUp', { name: world.name })
      }),
    exportZip: (world: WorldInfo) =>
      pack(world, 'worlds.exportingWorld', async () => {
        const path = await call('export_world', { instanceId, world: world.folder })
        call('reveal_path', { path }).catch(() => {})
        return t('worlds.savedTo', { path })
      }),
    async copySeed({ seed_text }: WorldInfo) {
      if (await copyText(seed_text ?? '')) pushToast(t('worlds.seedCopied'), 'success')
    },
    openFolder: ({ folder }: WorldInfo) => void call('open_dir', { instanceId, sub: `saves/${folder}` }).catch(showError),
    async remove({ folder, name, seed_text }: WorldInfo) {
      const removal = async () => {
        // The game may have made another world of this name since.
        const found = (await call('list_worlds', { instanceId })).find(world => world.folder === folder)
        if (found?.seed_text !== seed_text) throw t('ui.gone', { names: name, count: 1 })
        await moveToTrash([folder], (folder, forGood) => call('delete_world', { instanceId, folder, forGood }))
      }
      try {
        await changeKnown<WorldInfo[], void>(list, worlds => worlds.filter(world => world.folder !== folder), removal)
        onRemoved(folder)
        pushToast(t('worlds.deletedToast', { name }), 'success')
        return true
      } catch (error) {
        showError(error)
        void reload()
        return false
      }
    },
  }
}

export function useWorldActions(instanceId: string, reload: () => Promise<void>, onRemoved: (folder: string) => void) {
  const t = useTranslate()
  return useMemo(() => worldActions(t, instanceId, reload, onRemoved), [t, instanceId, reload, onRemoved])
}
