import type { Translate } from '../../i18n/TranslationScope'
import type { InstallResult } from '../../native/records'

export const installedText = (t: Translate, { item: { name }, dependencies: { length: n } }: InstallResult) =>
  n > 0 ? t('addContent.installedDeps', { name, n, count: n }) : t('addContent.installedToast', { name })
