import { Blocks, Image, Plus, Sun } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel, type Source } from '../../native/links'
import type { Instance, SearchHit } from '../../native/records'
import { call } from '../../native/transport'
import { hitKey } from '../../parts/browse/browse'
import { BrowseList } from '../../parts/browse/BrowseList'
import { ProjectCard } from '../../parts/browse/ProjectCard'
import { SourceSwitch } from '../../parts/browse/SourceSwitch'
import { useBrowse } from '../../parts/browse/useBrowse'
import { installContent, installedText, tellRefusal } from '../../parts/installContent'
import { loaderLabel } from '../../parts/version-picker/loaders'
import { pushToast } from '../../state/toasts'
import { Dialog } from '../../ui/Dialog'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { Warning } from '../../ui/Warning'
import { categories, type ProjectType } from './content'
import { ContentProject } from './ContentProject'

export interface AddContentProps {
  instance: Instance
  /** The version of each installed project, by `hitKey`. */
  installed: ReadonlyMap<string, string | null>
  /** The projects that the locked pack keeps as they are. */
  lockedKeys: ReadonlySet<string>
  /** Opens on this project, without the search. */
  startProject: SearchHit | null
  startType: ProjectType
  startSource: Source
  onInstalled: () => Promise<unknown>
  /** Missing when there is nothing to unlock. */
  onUnlock: (() => void) | undefined
  onClose: () => void
}

/** Finds mods, resource packs and shaders at their providers, and adds them to an instance. */
export function AddContentDialog(props: AddContentProps) {
  const { instance, installed, lockedKeys, startProject, onInstalled, onUnlock, onClose } = props
  const t = useTranslate()
  const [type, setType] = useState(props.startType)
  const [source, setSource] = useState(props.startSource)
  const [opened, setOpened] = useState<SearchHit | null>(null)
  const project = startProject ?? opened
  const detail = (onBack: () => void) =>
    project && (
      <ContentProject
        key={hitKey(project)}
        instanceId={instance.id}
        hit={project}
        projectType={type}
        installed={installed.has(hitKey(project))}
        installedVersion={installed.get(hitKey(project)) ?? null}
        locked={lockedKeys.has(hitKey(project))}
        onInstalled={onInstalled}
        onUnlock={onUnlock}
        onBack={onBack}
      />
    )
  return (
    <Dialog
      title={t(startProject ? 'mods.title' : 'mods.addContent')}
      icon={startProject ? icons[type] : <Plus />}
      width={startProject ? 820 : 1080}
      height="84vh"
      className="relative"
      onClose={onClose}
      tools={
        !project && (
          <SourceSwitch value={source} onChange={setSource} size="sm" />
        )
      }
    >
      {close =>
        startProject ? (
          detail(close)
        ) : (
          <Catalogue
            {...{ instance, type, source, installed, onInstalled }}
            onType={setType}
            onOpen={setOpened}
            detail={detail(() => setOpened(null))}
          />
        )
      }
    </Dialog>
  )
}

const icons = { mod: <Blocks />, resourcepack: <Image />, shader: <Sun /> }

interface CatalogueProps extends Pick<AddContentProps, 'instance' | 'installed' | 'onInstalled'> {
  type: ProjectType
  source: Source
  onType: (type: ProjectType) => void
  onOpen: (hit: SearchHit) => void
  detail: ReactNode
}

function Catalogue({ instance, type, source, installed, onInstalled, onType, onOpen, detail }: CatalogueProps) {
  const t = useTranslate()
  const place = { instanceId: instance.id, projectType: type }
  const browse = useBrowse({
    key: `${instance.id}:${type}:${source}`,
    search: (query, filters, offset) => call('search_content', { ...place, query, source, filters, offset }),
    loadOptions: () => call('content_filter_options', { ...place, source }),
  })
  const install = async ({ project_id: projectId, source, title: name }: SearchHit) => {
    try {
      const result = await installContent({ ...place, name, projectId, source })
      if (!result) return false
      pushToast(installedText(t, result), 'success')
    } catch (error) {
      tellRefusal(instance.id, name, error)
      throw error
    }
    void onInstalled()
    return true
  }
  const { label } = categories.find(category => category.type === type)!
  const lacksLoader = type === 'mod' && instance.loader === 'vanilla'
  const loader = type === 'mod' && !lacksLoader ? ` · ${loaderLabel(instance.loader)}` : ''
  const anyVersion = browse.filters.allowAnyVersion || browse.filters.gameVersions.length > 0
  const compatible = !anyVersion && t('addContent.compatNote', { mc: instance.minecraft_version, loader })
  return (
    <BrowseList
      browse={browse}
      placeholder={t('addContent.searchPlaceholder', { source: sourceLabel(source), type: t(label).toLowerCase() })}
      noResults={t('addContent.noResults')}
      nothingYet={t('addContent.startTyping', { source: sourceLabel(source) })}
      lead={
        <SegmentedControl
          value={type}
          onChange={onType}
          options={categories.map(category => ({ id: category.type, label: t(category.label), icon: icons[category.type] }))}
        />
      }
      renderHit={hit => (
        <ProjectCard hit={hit} installed={installed.has(hitKey(hit))} onOpen={() => onOpen(hit)} onInstall={() => install(hit)} />
      )}
      footer={lacksLoader ? <Warning>{t('addContent.lacksLoader')}</Warning> : compatible}
      detail={detail}
    />
  )
}
