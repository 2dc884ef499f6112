import { useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ContentUpdate, Instance, InstalledMod } from '../../native/records'
import { projectKey } from '../../state/installedMods'
import { followsSource } from '../../state/packs'
import { ConfirmDialog } from '../../ui/Dialog'
import { AddContentDialog } from './AddContentDialog'
import { asSearchHit, isUpdatable, typeOf, type Filters } from './content'
import { ExportContentDialog } from './ExportContentDialog'
import { UpdateModsDialog } from './UpdateModsDialog'

export type OpenDialog =
  | { what: 'unlock' | 'export' }
  /** Of these mods, or of all. */
  | { what: 'update'; mods?: readonly InstalledMod[] }
  | { what: 'add'; project: InstalledMod | null }

interface Props {
  instance: Instance
  mods: readonly InstalledMod[]
  filters: Filters
  dialog: OpenDialog | null
  onOpen: (dialog: OpenDialog | null) => void
  reload: () => Promise<void>
  onUpdate: (updates: ContentUpdate[]) => void
  onUnlock: () => void
}

export function ContentDialogs({ instance, mods, filters, dialog, onOpen, reload, onUpdate, onUnlock }: Props) {
  const t = useTranslate()
  const locked = instance.modpack_locked
  const projects = useMemo(() => mods.filter(mod => mod.project_id !== null), [mods])
  const installed = useMemo(() => new Map(projects.map(mod => [projectKey(mod), mod.version_id])), [projects])
  const lockedKeys = useMemo(
    () => new Set(projects.filter(mod => locked && mod.managed).map(projectKey)),
    [projects, locked],
  )
  const onClose = () => onOpen(null)
  switch (dialog?.what) {
    case undefined:
      return null
    case 'unlock':
      return (
        <ConfirmDialog title={t('mods.unlockTitleModal')} confirm={t('mods.unlockAnyway')} onConfirm={onUnlock} onClose={onClose}>
          {followsSource(instance) ? (
            <>
              {t('mods.unlockBody1')}
              <strong className="font-medium text-fg">{t('mods.unlockPauses')}</strong>
              {t('mods.unlockBody2')}
            </>
          ) : (
            t('mods.unlockBody')
          )}
          <strong className="font-medium text-fg">{t('mods.unlockPrevent')}</strong>
          {t(followsSource(instance) ? 'mods.unlockBody3' : 'mods.unlockBodyEnd')}
        </ConfirmDialog>
      )
    case 'update':
      return <UpdateModsDialog instance={instance} mods={dialog.mods ?? mods.filter(isUpdatable)} onUpdate={onUpdate} onClose={onClose} />
    case 'export':
      return (
        <ExportContentDialog
          instanceId={instance.id}
          title={instance.name.trim() || t('mods.title')}
          mods={mods}
          onClose={onClose}
        />
      )
    case 'add':
      return (
        <AddContentDialog
          {...{ instance, installed, lockedKeys, onClose }}
          startProject={dialog.project && asSearchHit(dialog.project)}
          startType={typeOf(dialog.project?.category ?? filters.category)}
          startSource={filters.source === 'curseforge' ? 'curseforge' : 'modrinth'}
          onInstalled={reload}
          onUnlock={locked ? () => onOpen({ what: 'unlock' }) : undefined}
        />
      )
  }
}
