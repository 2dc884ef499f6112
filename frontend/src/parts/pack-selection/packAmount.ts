import type { Translate } from '../../i18n/TranslationScope'
import type { Content, Draft } from './draft'

/** "1 mod and 2 other files". Mods that no provider has are chosen among the files, and are mods all the same. */
export function packAmount(t: Translate, { mods: all }: Content, draft: Draft) {
  const { files } = draft
  const mods = all.filter(mod => draft.mods.has(mod.path)).length
  const added = [...files].filter(path => /^mods\/[^/]+\.jar$/i.test(path)).length
  return t('instanceSettings.export.modal.amount', {
    mods: t('instanceSettings.export.modal.modCount', { count: mods + added }),
    files: t('instanceSettings.export.modal.otherFiles', { count: files.size - added }),
  })
}
