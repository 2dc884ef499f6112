import type { Translate } from '../../i18n/TranslationScope'
import type { Draft } from './draft'

/** "1 mod and 2 other files" */
export const packAmount = (t: Translate, { mods, files }: Draft) =>
  t('instanceSettings.export.modal.amount', {
    mods: t('instanceSettings.export.modal.modCount', { count: mods.size }),
    files: t('instanceSettings.export.modal.otherFiles', { count: files.size }),
  })
