import { Shapes } from 'lucide-react'
import { lazy, Suspense, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { changeFlavors } from '../../state/packs'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'

// It shows Markdown, which the play view can do without.
const FlavorsDialog = lazy(async () => ({ default: (await import('./FlavorsDialog')).FlavorsDialog }))

interface Props {
  instance: Instance
  busy?: boolean
}

export function ChangeFlavors({ instance, busy }: Props) {
  const t = useTranslate()
  const [open, setOpen] = useState(false)
  const [applying, setApplying] = useState(false)
  const apply = async (ids: string[]) => {
    setApplying(true)
    try {
      await changeFlavors(instance.id, ids)
      pushToast(t('quickSettings.flavorsUpdated'), 'success')
    } catch (error) {
      showError(error)
    }
    setApplying(false)
  }
  return (
    <>
      <Button icon={<Shapes />} disabled={busy} busy={applying} onClick={() => setOpen(true)}>
        {t('instanceSettings.modpack.changeFlavors')}
      </Button>
      {open && (
        <Suspense>
          <FlavorsDialog
            instance={instance}
            confirmLabel={t('instanceSettings.modpack.applyFlavors')}
            onNone={() => pushToast(t('instanceSettings.modpack.noFlavors'))}
            onConfirm={ids => void apply(ids)}
            onClose={() => setOpen(false)}
          />
        </Suspense>
      )}
    </>
  )
}
