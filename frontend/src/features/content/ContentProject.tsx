import { FileText, ListTree, Lock, LockOpen, Plus, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel, sourceUrl } from '../../native/links'
import type { SearchHit } from '../../native/records'
import { call } from '../../native/transport'
import { hitKey, shortNumber } from '../../parts/browse/browse'
import { ProjectDetailFrame } from '../../parts/browse/ProjectDetailFrame'
import { ProjectOverview } from '../../parts/browse/ProjectOverview'
import { VersionList } from '../../parts/browse/VersionList'
import { installContent, installedText, tellRefusal } from '../../parts/installContent'
import { openExternal } from '../../state/openExternal'
import { pushToast } from '../../state/toasts'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import type { ProjectType } from './content'

interface Props {
  instanceId: string
  hit: SearchHit
  projectType: ProjectType
  installed: boolean
  installedVersion: string | null
  /** The pack brought it, and is locked. */
  locked: boolean
  onInstalled: () => Promise<unknown>
  onUnlock: (() => void) | undefined
  onBack: () => void
}

/** The page of one project, from which it is installed. */
export function ContentProject(props: Props) {
  const { instanceId, hit, projectType, installed, installedVersion, locked, onInstalled, onUnlock, onBack } = props
  const t = useTranslate()
  const project = { instanceId, projectId: hit.project_id, source: hit.source }
  const detail = useNative(`project:${hitKey(hit)}`, () => call('content_detail', project))
  const versions = useNative(`content-versions:${instanceId}:${projectType}:${hitKey(hit)}`, () =>
    call('content_versions', { ...project, projectType }),
  )
  const [showVersions, setShowVersions] = useState(false)
  const [busy, setBusy] = useState<string | null>(null)
  const latest = versions.value?.[0]
  const outdated = installed && latest !== undefined && latest.version_id !== installedVersion

  /** Without a version the best one is taken. */
  const install = async (versionId?: string) => {
    setBusy(versionId ?? 'latest')
    try {
      const result = await installContent({ ...project, projectType, name: hit.title, versionId })
      if (result) {
        pushToast(installedText(t, result), 'success')
        await onInstalled()
      }
    } catch (error) {
      tellRefusal(instanceId, hit.title, error)
    }
    setBusy(null)
  }
  const downloads = hit.downloads || detail.value?.downloads
  const facts = [
    detail.value?.description || hit.description,
    downloads && t('addContent.downloads', { count: shortNumber(downloads) }),
    latest && t('addContent.latestVersion', { version: latest.version_number }),
  ]
  return (
    <ProjectDetailFrame
      hit={{ ...hit, icon_url: hit.icon_url ?? detail.value?.icon_url ?? null }}
      onBack={onBack}
      subtitle={facts.filter(Boolean).join(' · ')}
      onOpenPage={() => openExternal(detail.value?.url || sourceUrl(hit.source, hit.project_id))}
      pageTitle={t('mods.viewOn', { source: sourceLabel(hit.source) })}
      error={detail.error}
      actions={
        <>
          <Button
            size="lg"
            icon={showVersions ? <FileText /> : <ListTree />}
            title={t(showVersions ? 'addContent.backToDescription' : 'addContent.showAllVersions')}
            onClick={() => setShowVersions(!showVersions)}
          >
            {t(showVersions ? 'addContent.description' : 'addContent.versions')}
          </Button>
          {!locked && (
            <Button
              variant="primary"
              size="lg"
              icon={installed ? <RefreshCw /> : <Plus />}
              busy={busy === 'latest'}
              disabled={busy !== null && busy !== 'latest'}
              onClick={() => void install()}
            >
              {t(outdated ? 'addContent.update' : installed ? 'addContent.reinstall' : 'common.add')}
            </Button>
          )}
        </>
      }
    >
      {locked && <LockedNote onUnlock={onUnlock} />}
      {showVersions ? (
        <VersionList
          {...project}
          versions={versions}
          busy={busy}
          onPick={versionId => void install(versionId)}
          installedVersion={installedVersion}
          locked={locked}
          showLatestBadge
        />
      ) : (
        <ProjectOverview hit={hit} detail={detail.value} latest={latest} loading={detail.loading} />
      )}
    </ProjectDetailFrame>
  )
}

function LockedNote({ onUnlock }: Pick<Props, 'onUnlock'>) {
  const t = useTranslate()
  return (
    <section className="mx-auto mb-5 flex max-w-[860px] items-center gap-3 rounded-card border border-edge bg-ink-800 py-2.5 pr-2.5 pl-4">
      <Lock className="size-4 shrink-0 text-accent" />
      <p className="mr-auto text-soft">{t(onUnlock ? 'addContent.managedUnlock' : 'addContent.managedLocked')}</p>
      {onUnlock && (
        <Button icon={<LockOpen />} title={t('addContent.unlockTitle')} onClick={onUnlock}>
          {t('mods.unlock')}
        </Button>
      )}
    </section>
  )
}
