import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel } from '../../native/links'
import type { DatapackInfo, SearchHit, WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { hitKey, shortNumber } from '../../parts/browse/browse'
import { ProjectDetailFrame } from '../../parts/browse/ProjectDetailFrame'
import { VersionList } from '../../parts/browse/VersionList'
import { installDatapack } from '../../parts/installContent'
import { openExternal } from '../../state/openExternal'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Badge } from '../../ui/Chip'
import { useShown } from '../../ui/useShown'

interface Props {
  instanceId: string
  world: WorldInfo
  hit: SearchHit
  installed: DatapackInfo | undefined
  onInstalled: () => Promise<void>
  onBack: () => void
}

/** A project of the catalogue, with its versions to install or to switch to. */
export function DatapackProjectPanel({ instanceId, world, hit, installed, onInstalled, onBack }: Props) {
  const t = useTranslate()
  const project = { instanceId, projectId: hit.project_id, source: hit.source }
  const detail = useNative(`content:${instanceId}:${hitKey(hit)}`, () => call('content_detail', project)).value
  const versions = useNative(`datapack-versions:${instanceId}:${hitKey(hit)}`, () =>
    call('content_versions', { ...project, projectType: 'datapack' }),
  )
  const [busy, setBusy] = useState<string | null>(null)
  const shown = useShown()
  const newest = versions.value?.[0]
  const outdated = installed?.version_id && newest && newest.version_id !== installed.version_id

  const install = async (versionId: string) => {
    setBusy(versionId)
    try {
      await installDatapack({ ...project, world: world.folder, versionId })
      await onInstalled()
      pushToast(t('datapacks.updatedIn', { world: world.name }), 'success')
      if (shown.current) onBack() // else the player may have opened another one by now
    } catch (error) {
      showError(error)
    } finally {
      setBusy(null)
    }
  }
  const downloads = detail?.downloads ?? hit.downloads
  const facts = [
    detail?.description ?? hit.description,
    downloads > 0 && t('addContent.downloads', { count: shortNumber(downloads) }),
    newest && t('addContent.latestVersion', { version: newest.version_number }),
  ]
  return (
    <ProjectDetailFrame
      hit={hit}
      onBack={onBack}
      subtitle={facts.filter(Boolean).join(' · ')}
      onOpenPage={detail?.url ? () => openExternal(detail.url!) : undefined}
      pageTitle={t('mods.viewOn', { source: sourceLabel(hit.source) })}
      actions={
        <>
          {installed && <Badge tone="good">{t('datapacks.installedBadge')}</Badge>}
          {outdated && <Badge tone="accent">{t('datapacks.updateAvailable')}</Badge>}
        </>
      }
    >
      <VersionList
        {...project}
        versions={versions}
        busy={busy}
        onPick={versionId => void install(versionId)}
        actionLabel={t(installed ? 'datapacks.switch' : 'common.add')}
        installedVersion={installed?.version_id ?? null}
        showLatestBadge
      />
    </ProjectDetailFrame>
  )
}
