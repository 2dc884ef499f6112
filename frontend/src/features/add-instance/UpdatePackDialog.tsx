import { PackageOpen } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import type { ManualFiles } from '../../parts/manual-downloads/ManualDownloads'
import { Dialog } from '../../ui/Dialog'
import { ConfirmCancel, StepScreen, type DownloadFolders } from './StepScreen'
import { useFlow } from './useFlow'

interface Props extends DownloadFolders {
  instance: Instance
  source: string
  projectId: string
  versionId: string
  onUpdate: (manualMods: ManualFiles) => void
  onClose: () => void
}

/** Before an update: finds out which files the player has to download, and waits for them. */
export function UpdatePackDialog(props: Props) {
  const { instance, source, projectId, versionId, onUpdate, onClose } = props
  const t = useTranslate()
  const [leaving, setLeaving] = useState(false)
  const close = () => setLeaving(true)
  const { flow, send } = useFlow('curseforge', {
    onCreated: close,
    onInstall: async (_, __, manual) => {
      onUpdate(manual)
      close()
    },
    onClose: close,
  })
  const { step } = flow
  const begin = useEffectEvent(() =>
    send({ type: 'request', request: { kind: 'update', source, projectId, versionId, name: instance.name, instance } }),
  )
  useEffect(() => begin(), [])
  const givenUp = step.kind === 'choosing' && flow.number > 0
  return (
    <Dialog
      title={t('instanceSettings.modpack.changeVersion')}
      icon={<PackageOpen />}
      width={640}
      height="min(620px, 100%)"
      className=""
      leaving={leaving || givenUp}
      onClose={onClose}
      onDismiss={(_, way) => send({ type: way === 'button' ? 'close' : way })}
    >
      {step.kind !== 'choosing' && <StepScreen {...props} step={step} send={send} />}
      {flow.confirming && <ConfirmCancel send={send} />}
    </Dialog>
  )
}
