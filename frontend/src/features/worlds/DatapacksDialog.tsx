import { Package } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel, type Source } from '../../native/links'
import type { DatapackInfo, SearchHit, WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { hitKey, installedHit } from '../../parts/browse/browse'
import { BrowseList } from '../../parts/browse/BrowseList'
import { ProjectCard } from '../../parts/browse/ProjectCard'
import { SourceSwitch } from '../../parts/browse/SourceSwitch'
import { useBrowse } from '../../parts/browse/useBrowse'
import { useNative } from '../../state/useNative'
import { Dialog } from '../../ui/Dialog'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { DatapackProjectPanel } from './DatapackProjectPanel'
import { datapacksKey, InstalledDatapacksList } from './InstalledDatapacksList'

interface Props {
  instanceId: string
  world: WorldInfo
  onClose: () => void
}

/** An installed datapack as the catalogue would find it; null for one that did not come from there. */
export function datapackAsSearchHit(datapack: DatapackInfo): SearchHit | null {
  const { source, project_id, title, name, description, icon_url } = datapack
  if (!source || !project_id) return null
  return installedHit({
    project_id,
    project_type: 'datapack',
    source,
    title: title ?? name,
    description: description ?? '',
    icon_url: icon_url ?? null,
  })
}

export function DatapacksDialog({ instanceId, world, onClose }: Props) {
  const t = useTranslate()
  const [tab, setTab] = useState<'installed' | 'browse'>('installed')
  const [browsed, setBrowsed] = useState(false)
  const [source, setSource] = useState<Source>('modrinth')
  const [opened, setOpened] = useState<SearchHit | null>(null)
  const browseDatapacks = () => {
    setTab('browse')
    setBrowsed(true)
  }
  const installed = useNative(datapacksKey(instanceId, world), () =>
    call('list_datapacks', { instanceId, world: world.folder }),
  )
  const known = new Map(installed.value?.map(datapack => [`${datapack.source}:${datapack.project_id}`, datapack]))
  const panel = opened && (
    <DatapackProjectPanel
      key={hitKey(opened)}
      instanceId={instanceId}
      world={world}
      hit={opened}
      installed={known.get(hitKey(opened))}
      onInstalled={installed.reload}
      onBack={() => setOpened(null)}
    />
  )
  return (
    <Dialog
      title={`${t('worlds.datapacks')} · ${world.name}`}
      icon={<Package />}
      width={tab === 'browse' ? 1040 : 760}
      height="80vh"
      className="relative"
      onClose={onClose}
      tools={
        !opened && (
          <SegmentedControl
            value={tab}
            onChange={id => (id === 'browse' ? browseDatapacks() : setTab(id))}
            size="sm"
            options={[
              { id: 'installed', label: t('datapacks.installed') },
              { id: 'browse', label: t('datapacks.browse') },
            ]}
          />
        )
      }
    >
      {tab === 'installed' &&
        (panel ?? (
          <InstalledDatapacksList
            instanceId={instanceId}
            world={world}
            datapacks={installed}
            onOpen={datapack => setOpened(datapackAsSearchHit(datapack))}
            onBrowse={browseDatapacks}
          />
        ))}
      {browsed && ( // its search stays while the other tab shows
        <div hidden={tab !== 'browse'} className="h-full">
          <Catalogue
            instanceId={instanceId}
            source={source}
            onSource={setSource}
            isInstalled={hit => known.has(hitKey(hit))}
            onOpen={setOpened}
            detail={tab === 'browse' && panel}
          />
        </div>
      )}
    </Dialog>
  )
}

interface CatalogueProps {
  instanceId: string
  source: Source
  onSource: (source: Source) => void
  isInstalled: (hit: SearchHit) => boolean
  onOpen: (hit: SearchHit) => void
  detail: ReactNode
}

function Catalogue({ instanceId, source, onSource, isInstalled, onOpen, detail }: CatalogueProps) {
  const t = useTranslate()
  const projectType = 'datapack'
  const browse = useBrowse({
    key: `${projectType}:${source}:${instanceId}`,
    search: (query, filters, offset) => call('search_content', { instanceId, query, projectType, source, filters, offset }),
    loadOptions: () => call('content_filter_options', { instanceId, projectType, source }),
  })
  return (
    <BrowseList
      browse={browse}
      placeholder={t('datapacks.searchPlaceholder', { source: sourceLabel(source) })}
      noResults={t('datapacks.noResults')}
      nothingYet={t('addContent.startTyping', { source: sourceLabel(source) })}
      lead={
        <SourceSwitch value={source} onChange={onSource} />
      }
      renderHit={hit => <ProjectCard hit={hit} installed={isInstalled(hit)} onOpen={() => onOpen(hit)} showSource />}
      detail={detail}
    />
  )
}
