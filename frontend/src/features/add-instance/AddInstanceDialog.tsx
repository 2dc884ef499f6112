import { FileArchive, Plus } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pickModpackFile } from '../../native/files'
import type { PackwizShare } from '../../native/records'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { PackDropZone } from '../../ui/fileDrop'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { EmptyState } from '../../ui/states'
import { CustomTab } from './CustomTab'
import { packFileAt, type FlowEvent, type PackFile, type Tab } from './flow'
import { ImportTab } from './ImportTab'
import { InstallButton } from './InstallButton'
import { ModpackBrowser, type Featured } from './ModpackBrowser'
import { PackwizTab } from './PackwizTab'
import { SharedPack } from './SharedPack'
import { ConfirmCancel, StepScreen, type DownloadFolders } from './StepScreen'
import { useFlow, type FlowActions } from './useFlow'

export interface AddInstanceDialogProps extends FlowActions, DownloadFolders {
  startTab?: Tab
  /** Offers nothing but the import from other launchers. */
  importOnly?: boolean
  /** Somebody's pack, which shows in place of the tabs. */
  share?: PackwizShare | null
  /** The path of a pack file, likewise. */
  offered?: string
  /** A pack file that was dropped elsewhere. */
  file?: PackFile | null
  /** Shows the pack of a ".packwiz" file. */
  onOpenShare: (path: string) => void
  /** Some of the instances may have been made. */
  onImportFailed: () => void
  /** A modpack is being installed, also one of an earlier dialog. */
  installing: boolean
  featured: Featured
}

const tabs: Tab[] = ['custom', 'modrinth', 'curseforge', 'packwiz', 'import']

export function AddInstanceDialog(props: AddInstanceDialogProps) {
  const { startTab = 'custom', importOnly, share, offered, file, installing, onClose } = props
  const t = useTranslate()
  const [leaving, setLeaving] = useState(false)
  const { flow, send } = useFlow(importOnly ? 'import' : startTab, { ...props, onClose: () => setLeaving(true) })
  const { tab, step } = flow
  const choosing = step.kind === 'choosing'
  const onePack = share || offered
  const take = useEffectEvent(send)
  useEffect(() => {
    if (file) take({ type: 'file', file })
  }, [file])

  return (
    <Dialog
      title={t(importOnly ? 'addInstance.tab.import' : 'addInstance.newInstance')}
      icon={<Plus />}
      tools={
        !importOnly &&
        !onePack && (
          <div className="absolute left-1/2 -translate-x-1/2">
            <SegmentedControl
              value={tab}
              onChange={id => send({ type: 'tab', tab: id })}
              options={tabs.map(id => ({ id, label: t(`addInstance.tab.${id}`) }))}
            />
          </div>
        )
      }
      width={onePack || importOnly ? 760 : 1060}
      height={onePack ? 'min(600px, 100%)' : 'min(860px, 100%)'}
      className={`flex flex-col ${onePack ? 'replaces' : ''}`} // it may come by itself, under a click that is on its way
      leaving={leaving}
      onClose={onClose}
      onDismiss={(_, way) => send({ type: way === 'button' ? 'close' : way })}
    >
      <PackDropZone
        active={choosing && !importOnly}
        onPack={pack => send({ type: 'file', file: pack })}
        onShare={props.onOpenShare}
        onOther={() => showError(t('addInstance.dropUnsupported'))}
        className="min-h-0 grow"
      >
        {/* It stays below the steps, so that a step back finds it as it was. */}
        <div inert={!choosing} className={`h-full ${choosing ? '' : 'invisible'}`}>
          <Start {...props} tab={tab} busy={installing || !choosing} send={send} onClose={() => setLeaving(true)} />
        </div>
        {!choosing && (
          <div className="absolute inset-0">
            <StepScreen {...props} step={step} send={send} />
          </div>
        )}
      </PackDropZone>
      {flow.confirming && <ConfirmCancel send={send} />}
    </Dialog>
  )
}

type Send = (event: FlowEvent) => void

interface StartProps extends AddInstanceDialogProps {
  tab: Tab
  busy: boolean
  send: Send
}

/** What a pack or an instance is chosen with. */
function Start({ tab, share, offered, busy, send, featured, onCreated, onImportFailed, onClose }: StartProps) {
  const upload = async () => {
    const path = await pickModpackFile().catch(showError)
    if (path) send({ type: 'file', file: packFileAt(path) })
  }
  if (share) return <SharedPack share={share} busy={busy} onInstall={request => send({ type: 'request', request })} onCancel={onClose} />
  if (offered) return <OfferedFile file={packFileAt(offered)} busy={busy} onInstall={file => send({ type: 'file', file })} onCancel={onClose} />
  if (tab === 'custom') return <CustomTab onCreated={onCreated} />
  if (tab === 'import') return <ImportTab onOpenFile={() => void upload()} onCreated={onCreated} onFailed={onImportFailed} />
  if (tab === 'packwiz')
    return (
      <PackwizTab
        onRequest={request => send({ type: 'request', request })}
        onFile={file => send({ type: 'file', file })}
      />
    )
  return (
    <ModpackBrowser
      key={tab}
      source={tab}
      busy={busy}
      featured={featured}
      onInstall={(projectId, versionId, name) =>
        send({ type: 'request', request: { kind: 'modpack', source: tab, projectId, versionId, name } })
      }
      onUpload={() => void upload()}
    />
  )
}

interface OfferedFileProps {
  file: PackFile
  busy: boolean
  onInstall: (file: PackFile) => void
  onCancel: () => void
}

/** Each press of "Install" makes an instance, and nothing else does: the file may be opened again by mistake. */
function OfferedFile({ file, busy, onInstall, onCancel }: OfferedFileProps) {
  const t = useTranslate()
  return (
    <EmptyState icon={<FileArchive />} title={file.name} text={<span className="selectable wrap-anywhere">{file.path}</span>}>
      <Button onClick={onCancel}>{t('common.cancel')}</Button>
      <InstallButton busy={busy} onClick={() => onInstall(file)} />
    </EmptyState>
  )
}
