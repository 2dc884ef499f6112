import { FileArchive, Plus, RotateCw, Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts } from '../../native/links'
import type { ExportConfig, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { deleteExportConfig, useExport, useExportConfigs } from '../../state/exports'
import { disconnectShare } from '../../state/shares'
import { removeToast, upsertProgressToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button, IconButton, Spinner } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { ConfirmDialog } from '../../ui/Dialog'
import { SectionCard } from '../../ui/layout'

interface SharingProps {
  instance: Instance
  onShare: () => void
}

export function SharingCard({ instance: { share, shared_by, modpack_locked }, onShare }: SharingProps) {
  const t = useTranslate()
  const blocked = modpack_locked && !share
  const text =
    blocked ? t('instanceSettings.sharing.blocked')
    : share ? t('instanceSettings.sharing.shared', { provider: gitHosts[share.provider].label })
    : t('instanceSettings.sharing.desc')
  return (
    <SectionCard title={t('instanceSettings.sharing.title')} icon={<Share2 />}>
      {shared_by && <p className="text-sm text-fg">{t('share.sharedByChip', { user: shared_by })}</p>}
      <p className="text-xs text-muted">{text}</p>
      <Button icon={<Share2 />} disabled={blocked} onClick={onShare} className="self-start">
        {t(share ? 'share.cardManage' : 'share.cardShareCta')}
      </Button>
    </SectionCard>
  )
}

interface ExportProps extends SharingProps {
  /** Opens the dialog, with a saved setup if one is named. */
  onExport: (configId?: string) => void
}

const formats: Record<string, string> = { packwiz: 'packwiz', modrinth: 'Modrinth', curseforge: 'CurseForge' }

/** Makes files of the instance for others, once more with what was saved. */
export function ExportCard({ instance, onShare, onExport }: ExportProps) {
  const { id: instanceId, share } = instance
  const t = useTranslate()
  const configs = useExportConfigs(instanceId)
  const toast = `saved-export:${instanceId}`
  const runExport = useExport(instanceId, run => {
    if (run) upsertProgressToast(toast, t('instanceSettings.export.exportingToast'), run.percent, run.cancel)
    else removeToast(toast)
  })
  const [running, setRunning] = useState<string | null>(null)
  const [deleting, setDeleting] = useState<{ id: string; provider: string } | null>(null)
  const repeat = async (configId: string) => {
    setRunning(configId)
    await runExport(() => call('run_export_config', { instanceId, configId }))
    setRunning(null)
  }
  const remove = async (configId: string) => {
    try {
      // Without its setup a share could be neither published nor compared.
      if (configId === share?.config_id) await disconnectShare(instanceId)
      else await deleteExportConfig(instanceId, configId)
    } catch (error) {
      showError(error)
    }
    await configs.reload()
  }
  const row = (config: ExportConfig) => {
    const { id, name, format, selection } = config
    const isShared = id === share?.config_id
    const provider = isShared ? gitHosts[share!.provider].label : ''
    return (
      <li key={id} className="flex items-center gap-1 rounded-control border border-edge bg-control pr-1.5">
        <button
          type="button"
          title={t('instanceSettings.export.editConfig')}
          onClick={() => (isShared ? onShare() : onExport(id))}
          className="min-w-0 grow rounded-control px-3 py-2 text-left hover:bg-fg/4"
        >
          <span className="flex items-center gap-2">
            <span className="truncate text-fg">{name}</span>
            {isShared && <Badge tone="accent">{provider}</Badge>}
          </span>
          <span className="block text-2xs text-muted">
            {formats[format]} · {t('instanceSettings.export.modal.modCount', { count: selection.mods.length })}
          </span>
        </button>
        <IconButton
          icon={running === id ? <Spinner /> : <RotateCw />}
          title={t('instanceSettings.export.reexport')}
          disabled={running !== null}
          onClick={() => repeat(id)}
        />
        <IconButton icon={<Trash2 />} title={t('common.delete')} danger onClick={() => (isShared ? setDeleting({ id, provider }) : void remove(id))} />
      </li>
    )
  }
  return (
    <SectionCard title={t('instanceSettings.export.title')} icon={<FileArchive />}>
      <p className="text-xs text-muted">{t('instanceSettings.export.desc')}</p>
      {configs.value && configs.value.length > 0 && (
        <div className="flex flex-col gap-1.5">
          <h3 className="text-xs font-medium text-soft">{t('instanceSettings.export.savedConfigs')}</h3>
          <ul className="flex flex-col gap-1.5">{configs.value.map(row)}</ul>
        </div>
      )}
      <Button icon={<Plus />} onClick={() => onExport()} className="self-start">
        {t('instanceSettings.export.newExport')}
      </Button>
      {deleting && (
        <ConfirmDialog
          danger
          title={t('instanceSettings.export.sharedDeleteTitle')}
          confirm={t('common.delete')}
          cancel={t('instanceSettings.export.modal.cancelKeep')}
          onConfirm={() => void remove(deleting.id)}
          onClose={() => setDeleting(null)}
        >
          {t('instanceSettings.export.sharedDeleteBody', deleting)}
        </ConfirmDialog>
      )}
    </SectionCard>
  )
}
