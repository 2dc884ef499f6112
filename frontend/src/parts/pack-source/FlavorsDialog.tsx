import { Shapes } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Spinner } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FlavorPicker } from './FlavorPicker'

interface Props {
  instance: Instance
  confirmLabel: string
  /** The pack leaves nothing to choose. */
  onNone: () => void
  onConfirm: (ids: string[]) => void
  onClose: () => void
}

/** Reads the flavours of an instance's pack and lets the player choose. */
export function FlavorsDialog({ instance, confirmLabel, onNone, onConfirm, onClose }: Props) {
  const t = useTranslate()
  const url = instance.pack.kind === 'packwiz' ? instance.pack.url : ''
  const { value: groups, error, loading } = useNative(`flavors:${instance.id}:${url}`, () =>
    call('inspect_packwiz_flavors', { url, instanceId: instance.id }),
  )
  const answer = useEffectEvent(() => {
    if (loading || (!error && groups!.length > 0)) return
    onClose()
    if (error) showError(error)
    else onNone()
  })
  useEffect(() => answer(), [loading])
  return (
    <Dialog title={instance.name} icon={<Shapes />} width={640} height="min(620px, 100%)" className="" onClose={onClose}>
      {loading || !groups ? (
        <p className="flex h-full items-center justify-center gap-3 text-muted">
          <Spinner />
          {t('instanceSettings.modpack.readingFlavors')}
        </p>
      ) : (
        <FlavorPicker
          title={instance.name}
          groups={groups}
          confirmLabel={confirmLabel}
          onBack={onClose}
          onConfirm={ids => {
            onClose()
            onConfirm(ids)
          }}
        />
      )}
    </Dialog>
  )
}
