import { Pencil, Plus, Save, Trash2 } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ExportConfig } from '../../native/records'
import { showError } from '../../state/ui'
import { Button, IconButton } from '../../ui/Button'
import { ConfirmDialog, Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { placeAccent } from '../../parts/browse/accents'
import { formatOf } from './formats'
import type { ExportSetup } from './useExportSetup'

interface Props {
  setup: ExportSetup
  disabled: boolean
  /** Runs what replaces the setup, unless the player wants to keep it. */
  onLeave: (go: () => void) => void
}

/** What was saved for later exports, to begin with one of it. */
export function SavedSetups({ setup, disabled, onLeave }: Props) {
  const t = useTranslate()
  const [renaming, setRenaming] = useState(false)
  const [deleting, setDeleting] = useState<ExportConfig | null>(null)
  const { configs, config: open } = setup
  return (
    <nav
      inert={disabled}
      aria-label={t('instanceSettings.export.savedConfigs')}
      className="menu-scroll flex w-56 shrink-0 flex-col gap-1 overflow-y-auto border-r border-edge bg-ink-950/30 p-3"
    >
      <h3 className="px-2 pb-1 text-xs font-medium text-muted">{t('instanceSettings.export.savedConfigs')}</h3>
      {configs.map(config => (
        <div key={config.id} className={`group flex items-center rounded-control hover:bg-fg/5 ${config === open ? 'bg-fg/8' : ''}`}>
          <button
            type="button"
            aria-current={config === open || undefined}
            onClick={() => onLeave(() => setup.open(config.id))}
            className="flex min-w-0 grow items-center gap-2.5 rounded-control px-2 py-1.5 text-left"
          >
            <span style={placeAccent(config.format)} className="own-accent size-2 shrink-0 rounded-full bg-ambrel-500" />
            <span className="min-w-0">
              <span className="block truncate text-fg">{config.name}</span>
              <span className="block truncate text-2xs text-muted">
                {t(formatOf(config.format).label)} · {t('instanceSettings.export.modal.modCount', { count: config.selection.mods.length })}
              </span>
            </span>
          </button>
          <span className="hidden shrink-0 group-focus-within:flex group-hover:flex">
            {config === open && <IconButton icon={<Pencil />} title={t('common.rename')} size="sm" onClick={() => setRenaming(true)} />}
            {config.id !== setup.sharedId && (
              <IconButton icon={<Trash2 />} title={t('common.delete')} size="sm" danger onClick={() => setDeleting(config)} />
            )}
          </span>
        </div>
      ))}
      <Button variant="quiet" icon={<Plus />} onClick={() => onLeave(setup.startNew)} className="mt-1 justify-start! px-2!">
        {t('instanceSettings.export.newExport')}
      </Button>
      {renaming && open && (
        <NameDialog title={t('instanceSettings.export.modal.renameTitle')} name={open.name} setup={setup} onClose={() => setRenaming(false)} />
      )}
      {deleting && (
        <ConfirmDialog
          danger
          title={t('instanceSettings.export.modal.deleteConfigTitle')}
          confirm={t('common.delete')}
          onConfirm={() => void setup.remove(deleting.id).catch(showError)}
          onClose={() => setDeleting(null)}
        >
          {t('instanceSettings.export.modal.deleteConfigBody', { name: deleting.name })}
        </ConfirmDialog>
      )}
    </nav>
  )
}

/** Keeps the setup for another time: under its name, or under one that it asks for. */
export function SaveButton({ setup, disabled }: { setup: ExportSetup; disabled: boolean }) {
  const t = useTranslate()
  const [naming, setNaming] = useState(false)
  const save = useSave(setup)
  const { config, details } = setup
  return (
    <>
      <Button icon={<Save />} disabled={disabled || (config !== null && !setup.changed)} onClick={() => (config ? save(config.name) : setNaming(true))}>
        {t(config ? 'instanceSettings.export.modal.update' : 'instanceSettings.export.modal.saveAs')}
      </Button>
      {naming && (
        <NameDialog
          title={t('instanceSettings.export.modal.saveConfigTitle')}
          name={details.name.trim()}
          setup={setup}
          onClose={() => setNaming(false)}
        />
      )}
    </>
  )
}

function useSave(setup: ExportSetup) {
  return async (name: string) => {
    try {
      await setup.save(name)
      return true
    } catch (error) {
      showError(error)
      return false
    }
  }
}

function NameDialog({ title, name, setup, onClose }: { title: string; name: string; setup: ExportSetup; onClose: () => void }) {
  const t = useTranslate()
  const [text, setText] = useState(name)
  const [saving, setSaving] = useState(false)
  const [leaving, setLeaving] = useState(false)
  const save = useSave(setup)
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    setSaving(true)
    setLeaving(await save(text))
    setSaving(false)
  }
  return (
    <Dialog title={title} width={400} onClose={onClose} leaving={leaving}>
      <form onSubmit={event => void submit(event)} className="flex flex-col gap-4">
        <FormField label={t('instanceSettings.export.modal.saveConfigName')}>
          <input
            autoFocus
            value={text}
            aria-label={t('instanceSettings.export.modal.saveConfigName')}
            onFocus={event => event.target.select()}
            onChange={event => setText(event.target.value)}
            className="field w-full"
          />
        </FormField>
        <Button variant="primary" submit busy={saving || leaving} className="self-end">
          {t('common.save')}
        </Button>
      </form>
    </Dialog>
  )
}
