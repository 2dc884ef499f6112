import { useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Screenshot } from '../../native/records'
import { call } from '../../native/transport'
import { moveToTrash } from '../../parts/moveToTrash'
import { pushToast } from '../../state/toasts'
import { toggleStar } from '../../state/stars'
import { showError } from '../../state/ui'
import { changeKnown } from '../../state/useNative'

export const listKey = 'screenshots'

export type ScreenshotActions = ReturnType<typeof useScreenshotActions>

/** What can be done with a screenshot. The list shows it at once. */
export function useScreenshotActions(reload: () => Promise<void>, onRemove: () => void) {
  const t = useTranslate()
  return useMemo(
    () => ({
      star(screenshot: Screenshot) {
        const { path, instance, name } = screenshot
        void toggleStar(listKey, screenshot, one => one.path === path, { instanceId: instance, kind: 'screenshots', key: name })
      },
      async remove({ path, instance, name }: Screenshot) {
        onRemove()
        const removal = () => moveToTrash([name], (name, forGood) => call('delete_screenshot', { instanceId: instance, name, forGood }))
        try {
          await changeKnown<Screenshot[], void>(listKey, all => all.filter(one => one.path !== path), removal)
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
