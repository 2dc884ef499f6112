import { BadgeCheck, ExternalLink, FolderOpen, ListTree, PackageOpen, RefreshCw, RotateCcw, Wrench } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { modpackUrl, sourceLabel } from '../../native/links'
import type { Instance, LaunchProgress, ModpackStatus } from '../../native/records'
import { call } from '../../native/transport'
import { VersionList } from '../../parts/browse/VersionList'
import { BranchSwitch } from '../../parts/pack-source/BranchSwitch'
import { ChangeFlavors } from '../../parts/pack-source/ChangeFlavors'
import { askAnew, useNewerVersion, usePackVersion } from '../../parts/pack-source/usePackVersion'
import { loaderLabel, versionText } from '../../parts/version-picker/loaders'
import { openExternal } from '../../state/openExternal'
import { percentage } from '../../state/operations'
import { followsSource, setPackLocked, workOnPack } from '../../state/packs'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { BackButton, Button, IconButton } from '../../ui/Button'
import { ConfirmButton } from '../../ui/ConfirmButton'
import { CopyButton } from '../../ui/CopyButton'
import { FormField, ToggleRow } from '../../ui/fields'
import { InfoRow, SectionCard } from '../../ui/layout'
import { ProgressBar } from '../../ui/ProgressBar'

export interface ModpackCardProps {
  instance: Instance
  status: ModpackStatus | null
  /** Its game runs, or something else is done to it: work on the pack would be refused. */
  inUse: boolean
  /** Work on the pack is under way. */
  busy: boolean
  progress: LaunchProgress | null
  onCheckUpdates: () => Promise<unknown>
  /** Moves to a version of the pack; null stands for the present one, whose files are checked. */
  onUpdate: (versionId: string | null) => void
}

/** The pack behind an instance: what it is, where it comes from, and what can be done with it. */
export function ModpackCard(props: ModpackCardProps) {
  const { instance, inUse, busy, progress } = props
  const { id, pack, share } = instance
  const t = useTranslate()
  const percent = percentage(progress ?? undefined)
  const lock = (locked: boolean) => void setPackLocked(id, locked).catch(showError)
  return (
    <SectionCard title={t('instanceSettings.modpack.title')} icon={<PackageOpen />}>
      <Facts {...props} />
      {pack.kind === 'packwiz' && <Source {...props} url={pack.url} unsup={pack.unsup} />}
      {share ? (
        <div className="rounded-control border border-edge p-3">
          <p className="text-sm text-fg">{t('instanceSettings.modpack.sharedHost')}</p>
          <p className="text-2xs text-muted">{t('instanceSettings.modpack.sharedHostDesc')}</p>
        </div>
      ) : (
        <ToggleRow
          label={t('instanceSettings.modpack.lock')}
          description={t(followsSource(instance) ? 'instanceSettings.modpack.lockDesc' : 'instanceSettings.modpack.lockDescVersion')}
          checked={instance.modpack_locked}
          disabled={inUse}
          onChange={lock}
        />
      )}
      {busy && (
        <div className="flex flex-col gap-1.5 text-xs text-soft">
          <p className="flex justify-between gap-3">
            <span className="truncate">
              {[t('instanceSettings.modpack.working'), progress?.message].filter(Boolean).join(' · ')}
            </span>
            {percent !== null && <span className="tabular-nums">{percent}%</span>}
          </p>
          <ProgressBar percent={percent} />
        </div>
      )}
      <Actions {...props} />
    </SectionCard>
  )
}

function Facts({ instance, status }: ModpackCardProps) {
  const t = useTranslate()
  const version = usePackVersion(instance, status)
  const newer = useNewerVersion(instance, status)?.version_number
  const latest = followsSource(instance) ? status?.latest_version || '-' : newer
  return (
    <div className="flex flex-col gap-1.5">
      <InfoRow label={t('instanceSettings.modpack.installedVersion')} value={version || '-'} />
      {latest && <InfoRow label={t('instanceSettings.modpack.latestVersion')} value={latest} />}
      <InfoRow label={t('instanceSettings.modpack.minecraft')} value={instance.minecraft_version} />
      <InfoRow label={t('instanceSettings.modpack.loaderRow')} value={loaderLabel(instance.loader)} />
      {instance.loader !== 'vanilla' && (
        <InfoRow label={t('instanceSettings.modpack.loaderVersion')} value={versionText(instance.loader_version)} />
      )}
    </div>
  )
}

function Source({ instance, inUse, url, unsup }: ModpackCardProps & { url: string; unsup: boolean }) {
  const t = useTranslate()
  return (
    <FormField label={t('instanceSettings.modpack.source')}>
      <div className="flex items-center gap-2">
        <input readOnly value={url} aria-label={t('instanceSettings.modpack.source')} className="field min-w-0 grow font-mono text-xs" />
        <CopyButton text={() => url} />
        <IconButton
          icon={<ExternalLink />}
          title={t('instanceSettings.modpack.openBrowser')}
          onClick={() => openExternal(url)}
        />
      </div>
      <div className="mt-1.5 flex flex-wrap items-center gap-2">
        <BranchSwitch instance={instance} busy={inUse} />
        {unsup && !instance.share && <ChangeFlavors instance={instance} busy={inUse} />}
      </div>
      {unsup && instance.share && (
        <p className="text-xs text-muted">{t('instanceSettings.modpack.flavorsSharedLocked')}</p>
      )}
    </FormField>
  )
}

function Actions(props: ModpackCardProps) {
  const { instance } = props
  const { id, pack } = instance
  const t = useTranslate()
  const projectId = pack.kind === 'modrinth' || pack.kind === 'curseforge' ? pack.project_id : null
  return (
    <div className="flex flex-wrap gap-2">
      {followsSource(instance) ? <SourceActions {...props} /> : projectId && <VersionActions {...props} projectId={projectId} />}
      <Button icon={<FolderOpen />} onClick={() => call('open_instance_dir', { instanceId: id }).catch(showError)}>
        {t('instanceSettings.modpack.openFolder')}
      </Button>
      {projectId && (
        <Button icon={<ExternalLink />} onClick={() => openExternal(modpackUrl(pack.kind, projectId))}>
          {t('instanceSettings.modpack.viewOn', { provider: sourceLabel(pack.kind) })}
        </Button>
      )}
    </div>
  )
}

function SourceActions({ instance, status, inUse, busy, onCheckUpdates }: ModpackCardProps) {
  const t = useTranslate()
  const { id } = instance
  const report = (work: Promise<unknown>) => work.catch(showError)
  return (
    <>
      <Button
        icon={<RefreshCw className={busy ? 'animate-spin' : ''} />}
        disabled={inUse}
        onClick={() => report(onCheckUpdates())}
      >
        {t('instanceSettings.modpack.checkUpdates')}
      </Button>
      <Button icon={<Wrench />} disabled={inUse} onClick={() => report(workOnPack(id, 'repair_modpack'))}>
        {t('instanceSettings.modpack.repair')}
      </Button>
      {status?.neoforge_version && (
        <Button icon={<RotateCcw />} disabled={inUse} onClick={() => report(call('reinstall_loader', { instanceId: id }))}>
          {t('instanceSettings.modpack.reinstallLoader')}
        </Button>
      )}
      <ConfirmButton
        variant="danger"
        disabled={inUse}
        confirm={t('quickSettings.sure')}
        onConfirm={() => report(workOnPack(id, 'reinstall_modpack'))}
      >
        {t('instanceSettings.modpack.reinstallScratch')}
      </ConfirmButton>
    </>
  )
}

/** It may open below what is visible. */
const bringIntoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/** For packs that stay at their version until the player chooses another. */
function VersionActions({ instance, status, inUse, busy, onUpdate, projectId }: ModpackCardProps & { projectId: string }) {
  const { id, pack } = instance
  const t = useTranslate()
  const [choosing, setChoosing] = useState(false)
  const version = usePackVersion(instance, status)
  const source = pack.kind
  const versions = useNative(`modpack-versions:${source}:${projectId}`, () => askAnew(source, projectId))
  const installed = pack.kind === 'modrinth' ? pack.version_id : pack.kind === 'curseforge' ? pack.file_id : null
  const update = (versionId: string | null) => {
    setChoosing(false)
    onUpdate(versionId)
  }
  if (choosing)
    return (
      <div ref={bringIntoView} className="w-full">
        <div className="mb-3 flex items-center gap-3 text-sm font-medium text-fg">
          <BackButton title={t('common.back')} onClick={() => setChoosing(false)} />
          {t('instanceSettings.modpack.changeVersion')}
        </div>
        <div className="menu-scroll -mr-3 max-h-96 overflow-y-auto pr-3">
          <VersionList
            instanceId={id}
            projectId={projectId}
            source={source}
            versions={versions}
            busy={inUse ? 'pack' : null}
            installedVersion={installed}
            actionLabel={t(busy ? 'instanceSettings.modpack.workingEllipsis' : 'instanceSettings.modpack.switch')}
            onPick={update}
          />
        </div>
      </div>
    )
  return (
    <>
      <Button
        icon={<ListTree />}
        disabled={inUse || !(versions.value || versions.error)}
        title={version && t('instanceSettings.modpack.current', { version })}
        onClick={() => setChoosing(true)}
      >
        {t('instanceSettings.modpack.changeVersion')}
      </Button>
      <Button icon={<BadgeCheck />} disabled={inUse} onClick={() => update(null)}>
        {t('instanceSettings.modpack.verifyRepair')}
      </Button>
    </>
  )
}
