import { useTranslate } from '../../i18n/TranslationScope'
import { ManualDownloads } from '../../parts/manual-downloads/ManualDownloads'
import { FlavorPicker } from '../../parts/pack-source/FlavorPicker'
import { ConfirmDialog } from '../../ui/Dialog'
import { useLayer } from '../../ui/layers'
import type { FlowEvent, Step } from './flow'
import { JvmArgs } from './JvmArgs'
import { OptionalParts } from './OptionalParts'
import { PreflightFailure, PreflightProgress } from './PreflightProgress'
import { nameOf } from './SharedPack'

export interface DownloadFolders {
  /** Where to look for files that were downloaded by hand. */
  downloadFolders: string[]
  onDownloadFoldersChange: (folders: string[]) => void
}

interface StepProps extends DownloadFolders {
  step: Exclude<Step, { kind: 'choosing' }>
  send: (event: FlowEvent) => void
}

/** What stands between a chosen pack and its instance. */
export function StepScreen({ step, send, downloadFolders, onDownloadFoldersChange }: StepProps) {
  const t = useTranslate()
  useLayer(true, () => send({ type: 'escape' })) // before what lies below, such as an opened project
  const back = () => send({ type: 'back' })
  if (step.kind === 'recognizing')
    return <PreflightProgress title={step.file.name} progress={null} message={t('addInstance.detectingPack')} />
  const { request } = step
  const unnamed = request.kind === 'packwiz' && (request.file ?? nameOf({ name: null, pack_url: request.url }))
  const title = request.name.trim() || unnamed || t('addInstance.modpackFallback')
  switch (step.kind) {
    case 'inspecting':
      return <PreflightProgress title={title} progress={step.progress} />
    case 'installing':
      return <PreflightProgress title={title} progress={null} />
    case 'failed':
      return <PreflightFailure error={step.error} onRetry={() => send({ type: 'retry' })} onBack={back} />
    case 'jvm args':
      return (
        <JvmArgs title={title} jvmArgs={step.jvmArgs} onBack={back} onConfirm={taken => send({ type: 'jvm args', taken })} />
      )
    case 'flavors':
      return <FlavorPicker title={title} groups={step.groups} onBack={back} onConfirm={ids => send({ type: 'chosen', ids })} />
    case 'optional':
      return (
        <OptionalParts title={title} components={step.components} onBack={back} onConfirm={ids => send({ type: 'chosen', ids })} />
      )
    case 'blocked':
      return (
        <ManualDownloads
          ofPack
          title={title}
          files={step.files}
          folders={downloadFolders}
          onFoldersChange={onDownloadFoldersChange}
          onBack={back}
          onConfirm={manual => send({ type: 'downloaded', manual })}
        />
      )
  }
}

/** Asks before work on a pack is given up. */
export function ConfirmCancel({ send }: { send: (event: FlowEvent) => void }) {
  const t = useTranslate()
  return (
    <ConfirmDialog
      title={t('addInstance.cancelDownload.title')}
      cancel={t('addInstance.cancelDownload.keep')}
      confirm={t('addInstance.cancelDownload.confirm')}
      danger
      onConfirm={() => send({ type: 'cancel' })}
      onClose={() => send({ type: 'keep' })}
    >
      {t('addInstance.cancelDownload.body')}
    </ConfirmDialog>
  )
}
