import { FileArchive, ListChecks, PackageOpen } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { packAmount } from '../../parts/pack-selection/packAmount'
import { useExport, type ExportRun } from '../../state/exports'
import { sayError } from '../../state/say'
import { BackButton, Button, Spinner } from '../../ui/Button'
import { ChoiceRow } from '../../ui/ChoiceRow'
import { ConfirmDialog, Dialog } from '../../ui/Dialog'
import { FormField, TextField } from '../../ui/fields'
import { ProgressBar } from '../../ui/ProgressBar'
import { placeAccent } from '../../parts/browse/accents'
import { LossDialog } from '../../parts/pack-selection/FlavorsTab'
import { PackSelectionEditor } from '../../parts/pack-selection/PackSelectionEditor'
import { formatOf, formats, type Format } from './formats'
import { SavedSetups, SaveButton } from './SavedSetups'
import { useExportSetup, type ExportSetup } from './useExportSetup'

interface Props {
  instance: Instance
  /** The saved setup to begin with. */
  configId?: string | undefined
  onClose: () => void
}

/** Makes a file of an instance for others to install. One press does; what is in the file can be chosen. */
export function ExportDialog({ instance, configId, onClose }: Props) {
  const t = useTranslate()
  const setup = useExportSetup(instance, configId)
  const [run, setRun] = useState<ExportRun | null>(null)
  const write = useExport(instance.id, setRun)
  const busy = run !== null || setup.saving
  const [choosing, setChoosing] = useState(false)
  /** What waits for the player to give up what has changed. */
  const [next, setNext] = useState<{ go: () => void } | null>(null)
  const { details, choice, configs } = setup
  const { isCurrent } = choice.useShown()
  const ready = isCurrent && details.name.trim() !== ''

  const leave = (go: () => void) => (setup.atRisk ? setNext({ go }) : go())
  return (
    <Dialog
      title={t('instanceSettings.export.modal.title')}
      icon={<FileArchive />}
      width={configs.length > 0 ? 920 : 700}
      height="min(86vh, 700px)"
      className="flex"
      onClose={onClose}
      onDismiss={(close, way) => {
        if (busy) return
        if (choosing && way === 'escape') setChoosing(false)
        else leave(close)
      }}
      footer={
        run ? (
          <div className="fade-in flex h-8 flex-1 items-center gap-4">
            <span role="status" className="text-fg tabular-nums">
              {t('instanceSettings.export.exportingToast')} {run.percent !== null && `${run.percent}%`}
            </span>
            <ProgressBar percent={run.percent} className="flex-1" />
            <Button onClick={run.cancel}>{t('common.cancel')}</Button>
          </div>
        ) : (
          <>
            <SaveButton setup={setup} disabled={!ready} />
            <Button variant="primary" icon={<FileArchive />} disabled={!ready} onClick={() => void write(setup.export)}>
              {t('instanceSettings.export.modal.export')}
            </Button>
          </>
        )
      }
    >
      {configs.length > 0 && <SavedSetups setup={setup} disabled={busy} onLeave={leave} />}
      <div inert={busy} className={`flex min-w-0 flex-1 flex-col p-5 transition-opacity ${busy ? 'opacity-60 delay-200' : ''}`}>
        {choosing ? (
          <Content instanceId={instance.id} setup={setup} onBack={() => setChoosing(false)} />
        ) : (
          <Pack setup={setup} onChoose={() => setChoosing(true)} />
        )}
      </div>
      {next && (
        <ConfirmDialog
          danger
          title={t('instanceSettings.export.modal.cancelTitle')}
          confirm={t('instanceSettings.export.modal.cancelDiscard')}
          cancel={t('instanceSettings.export.modal.cancelKeep')}
          onConfirm={next.go}
          onClose={() => setNext(null)}
        >
          {t('instanceSettings.export.modal.cancelBody')}
        </ConfirmDialog>
      )}
    </Dialog>
  )
}

/** What the pack is: enough for a file to give away. */
function Pack({ setup, onChoose }: { setup: ExportSetup; onChoose: () => void }) {
  const t = useTranslate()
  const { details, change, setFormat, lossesAs, choice } = setup
  const { content, draft, error } = choice.useShown()
  const [wanted, setWanted] = useState<Format | null>(null)
  const { hasAuthor } = formatOf(details.format)
  const choose = (format: Format) => {
    if (format === details.format) return
    if (lossesAs(format).length > 0) setWanted(format)
    else setFormat(format)
  }
  const field = (key: 'name' | 'version', label: string) => (
    <FormField label={label}>
      <TextField value={details[key]} aria-label={label} onCommit={text => change({ [key]: text })} />
    </FormField>
  )
  return (
    <div className="swap-in flex flex-col gap-5">
      <FormField label={t('instanceSettings.export.modal.stepFormat')}>
        <div role="radiogroup" className="flex flex-col gap-1.5">
          {formats.map(({ id, label, description }) => (
            <div key={id} className="own-accent" style={placeAccent(id)}>
              <ChoiceRow kind="radio" chosen={id === details.format} onChoose={() => choose(id)} title={t(label)} description={t(description)} />
            </div>
          ))}
        </div>
      </FormField>
      <div className="grid grid-cols-[2fr_1fr_2fr] gap-3">
        {field('name', t('instanceSettings.export.modal.packName'))}
        {field('version', t('instanceSettings.export.modal.version'))}
        <FormField label={t('instanceSettings.export.modal.author')} hint={!hasAuthor && t('instanceSettings.export.modal.authorUnsupported')}>
          <TextField
            value={hasAuthor ? details.author : ''}
            disabled={!hasAuthor}
            aria-label={t('instanceSettings.export.modal.author')}
            onCommit={author => change({ author })}
            className="disabled:opacity-50"
          />
        </FormField>
      </div>
      <div className="flex items-center gap-3 rounded-card border border-edge px-4 py-3">
        <PackageOpen className="size-5 shrink-0 text-muted" />
        <div className="mr-auto min-w-0">
          <p className="font-medium text-fg">{t('instanceSettings.export.modal.stepFiles')}</p>
          {error ? (
            <p role="alert" className="selectable text-xs wrap-anywhere text-danger">{sayError(error)}</p>
          ) : (
            <p className="text-xs text-muted">{content && draft ? packAmount(t, content, draft) : <Spinner className="size-3.5" />}</p>
          )}
        </div>
        <Button icon={<ListChecks />} onClick={onChoose}>
          {t('instanceSettings.export.modal.choose')}
        </Button>
      </div>
      {wanted && (
        <LossDialog
          title={t('instanceSettings.export.modal.switchTitle')}
          body={t('instanceSettings.export.modal.switchBody')}
          losses={lossesAs(wanted)}
          onConfirm={() => setFormat(wanted)}
          onClose={() => setWanted(null)}
        />
      )}
    </div>
  )
}

function Content({ instanceId, setup, onBack }: { instanceId: string; setup: ExportSetup; onBack: () => void }) {
  const t = useTranslate()
  return (
    <div className="swap-in flex min-h-0 flex-1 flex-col gap-3">
      <header className="flex items-center gap-3">
        <BackButton onClick={onBack} title={t('common.back')} />
        <h3 className="text-lg font-semibold text-fg">{t('instanceSettings.export.modal.stepFiles')}</h3>
      </header>
      <PackSelectionEditor
        instanceId={instanceId}
        choice={setup.choice}
        rich={setup.details.format === 'packwiz'}
        canRenewKey
      />
    </div>
  )
}
