import { Download, FileText, ListTree, Sparkles } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel, type Source } from '../../native/links'
import type { FeaturedPack, SearchHit } from '../../native/records'
import { call } from '../../native/transport'
import { hitKey, shortNumber } from '../../parts/browse/browse'
import { BrowseList } from '../../parts/browse/BrowseList'
import { ProjectTile } from '../../parts/browse/ProjectCard'
import { ProjectDetailFrame } from '../../parts/browse/ProjectDetailFrame'
import { ProjectOverview } from '../../parts/browse/ProjectOverview'
import { useBrowse } from '../../parts/browse/useBrowse'
import { VersionList } from '../../parts/browse/VersionList'
import { askAnew } from '../../parts/pack-source/usePackVersion'
import { openExternal } from '../../state/openExternal'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'

/** The built-in packs, and what the browser can do with them. */
export interface Featured {
  packs: FeaturedPack[]
  enabled: boolean
  /** Shows the pack's instance, after switching featured content on where it is off. */
  onOpen: (id: string) => void
}

interface Props {
  source: Source
  /** A pack is being prepared or installed, so no other can be. */
  busy: boolean
  featured: Featured
  onInstall: (projectId: string, versionId: string, title: string) => void
  onUpload: () => void
}

/** Modpacks of one provider: a grid of pictures, and the page of the one that is opened. */
export function ModpackBrowser({ source, busy, featured, onInstall, onUpload }: Props) {
  const t = useTranslate()
  const [opened, setOpened] = useState<SearchHit | null>(null)
  const browse = useBrowse({
    key: `modpack:${source}`,
    search: (query, filters, offset) => call('search_modpacks', { source, query, filters, offset }),
    loadOptions: () => call('modpack_filter_options', { source }),
    forInstance: false,
  })
  const featuredAs = (hit: SearchHit) =>
    featured.packs.find(pack => (source === 'modrinth' ? pack.modrinth_ids : pack.curseforge_ids).includes(hit.project_id))
  return (
    <BrowseList
      browse={browse}
      tiles
      placeholder={t('modpackBrowser.searchPlaceholder', { source: sourceLabel(source) })}
      noResults={t('modpackBrowser.noResults')}
      nothingYet={t('modpackBrowser.noResults')}
      onUpload={onUpload}
      renderHit={hit => <ProjectTile hit={hit} featured={featuredAs(hit) !== undefined} onOpen={() => setOpened(hit)} />}
      detail={
        opened && (
          <ModpackDetail
            key={hitKey(opened)}
            hit={opened}
            busy={busy}
            featured={featuredAs(opened)}
            featuredOn={featured.enabled}
            onOpenFeatured={featured.onOpen}
            onInstall={versionId => onInstall(opened.project_id, versionId, opened.title)}
            onBack={() => setOpened(null)}
          />
        )
      }
    />
  )
}

interface DetailProps {
  hit: SearchHit
  busy: boolean
  featured: FeaturedPack | undefined
  featuredOn: boolean
  onOpenFeatured: (id: string) => void
  onInstall: (versionId: string) => void
  onBack: () => void
}

function ModpackDetail({ hit, busy, featured, featuredOn, onOpenFeatured, onInstall, onBack }: DetailProps) {
  const t = useTranslate()
  const [showVersions, setShowVersions] = useState(false)
  const { source, project_id: projectId } = hit
  const versions = useNative(`modpack-versions:${hitKey(hit)}`, () => askAnew(source, projectId))
  const detail = useNative(`project:${hitKey(hit)}`, () => call('content_detail', { instanceId: '', projectId, source }))
  const latest = versions.value?.[0]
  const url = detail.value?.url
  return (
    <ProjectDetailFrame
      hit={hit}
      onBack={onBack}
      subtitle={t('modpackBrowser.byAuthor', { author: hit.author, downloads: shortNumber(hit.downloads) })}
      pageTitle={t('modpackBrowser.openPage')}
      onOpenPage={url ? () => openExternal(url) : undefined}
      error={showVersions ? undefined : versions.error}
      actions={
        <>
          <Button
            size="lg"
            icon={showVersions ? <FileText /> : <ListTree />}
            title={t(showVersions ? 'modpackBrowser.backToOverview' : 'modpackBrowser.versions')}
            onClick={() => setShowVersions(!showVersions)}
          >
            {t(showVersions ? 'modpackBrowser.backToOverview' : 'modpackBrowser.versions')}
          </Button>
          <Button
            variant="primary"
            size="lg"
            icon={<Download />}
            busy={busy || (versions.loading && !latest)}
            disabled={!latest}
            onClick={() => latest && onInstall(latest.version_id)}
          >
            {t('modpackBrowser.installLatest')}
          </Button>
        </>
      }
    >
      {showVersions ? (
        <VersionList
          instanceId=""
          projectId={projectId}
          source={source}
          versions={versions}
          busy={busy ? 'install' : null}
          onPick={onInstall}
          showLatestBadge
        />
      ) : (
        <>
          {featured && <FeaturedNote pack={featured} on={featuredOn} onOpen={() => onOpenFeatured(featured.id)} />}
          <ProjectOverview hit={hit} detail={detail.value} latest={latest} loading={detail.loading} />
        </>
      )}
    </ProjectDetailFrame>
  )
}

function FeaturedNote({ pack, on, onOpen }: { pack: FeaturedPack; on: boolean; onOpen: () => void }) {
  const t = useTranslate()
  return (
    <section className="mx-auto mb-5 flex max-w-[860px] items-center gap-4 rounded-card border border-ambrel-500/40 bg-ambrel-500/10 p-4">
      <Sparkles className="size-5 shrink-0 text-accent" />
      <div className="mr-auto">
        <h4 className="font-semibold text-fg">{t('play.featuredPack')}</h4>
        <p className="text-xs text-soft">
          {t('modpackBrowser.featuredDesc1')}
          <strong className="font-medium text-fg">{pack.name}</strong>
          {t('modpackBrowser.featuredDesc2')}
          {!on && t('modpackBrowser.featuredOff')}
        </p>
      </div>
      <Button onClick={onOpen}>{t(on ? 'modpackBrowser.openFeatured' : 'modpackBrowser.enableAndOpen')}</Button>
    </section>
  )
}
