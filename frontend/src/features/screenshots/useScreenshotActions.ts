import { useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Screenshot } from '../../native/records'
import { call } from '../../native/transport'
import { moveToTrash } from '../../parts/moveToTrash'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { changeKnown } from '../../state/useNative'

export const listKey = 'screenshots'
const change = (edit: (all: Screenshot[]) => Screenshot[]) => changeKnown(listKey, edit)

export type ScreenshotActions = ReturnType<typeof useScreenshotActions>

/** What can be done with a screenshot. The list shows it at once. */
export function useScreenshotActions(reload: () => Promise<void>, onRemove: () => void) {
  const t = useTranslate()
  return useMemo(
    () => ({
      star({ path, instance, name }: Screenshot) {
        change(all => all.map(one => (one.path === path ? { ...one, starred: !one.starred } : one)))
        call('toggle_star', { instanceId: instance, kind: 'screenshots', key: name }).catch(reload)
      },
      async remove({ path, instance, name }: Screenshot) {
        onRemove()
        change(all => all.filter(one => one.path !== path))
        try {
          await moveToTrash([name], (name, forGood) => call('delete_screenshot', { instanceId: instance, name, forGood }))
          pushToast(t('screenshots.deleted', { name }))
        } catch (error) {
          showError(error)
          await reload()
        }
      },
    }),
    [reload, onRemove, t],
  )
}
