import { FolderOpen, Package, Search, Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import type { DatapackInfo, WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { ProjectIcon, SourceBadge } from '../../parts/browse/ProjectCard'
import { moveToTrash } from '../../parts/moveToTrash'
import { showError } from '../../state/ui'
import { changeKnown, type Loaded } from '../../state/useNative'
import { Button, IconButton } from '../../ui/Button'
import { OnOffSwitch } from '../../ui/fields'
import { EmptyState, LoadState } from '../../ui/states'

interface Props {
  instanceId: string
  world: WorldInfo
  datapacks: Loaded<DatapackInfo[]>
  onOpen: (datapack: DatapackInfo) => void
  onBrowse: () => void
}

export const datapacksKey = (instanceId: string, world: WorldInfo) => `datapacks:${instanceId}:${world.folder}`

const plainName = ({ filename }: DatapackInfo) => filename.replace(/(\.disabled)+$/, '')

export function InstalledDatapacksList({ instanceId, world, datapacks, onOpen, onBrowse }: Props) {
  const t = useTranslate()
  const where = { instanceId, world: world.folder }
  /** One after the other: a change before this one may have given the file another name. */
  const change = (datapack: DatapackInfo, act: (present: DatapackInfo) => Promise<unknown>, stays = true) => {
    const show = (all: DatapackInfo[]) => all.filter(one => stays || one !== datapack)
    const make = async () => {
      const present = (await call('list_datapacks', where)).find(one => plainName(one) === plainName(datapack))
      if (!present) throw t('ui.gone', { names: datapack.name, count: 1 })
      await act(present)
    }
    void changeKnown(datapacksKey(instanceId, world), show, make).catch(showError).then(datapacks.reload)
  }
  return (
    <div className="flex h-full flex-col">
      <LoadState
        of={datapacks}
        empty={
          <EmptyState icon={<Package />} title={t('datapacks.empty')}>
            <Button variant="primary" icon={<Search />} onClick={onBrowse}>
              {t('datapacks.browseDatapacks')}
            </Button>
          </EmptyState>
        }
      >
        {items => (
          <ul data-scrolls className="min-h-0 flex-1 overflow-y-auto px-5 py-3">
            {items.map(datapack => (
              <Row
                key={datapack.filename}
                datapack={datapack}
                onOpen={datapack.source && datapack.project_id ? () => onOpen(datapack) : undefined}
                onToggle={enabled => change(datapack, ({ filename }) => call('set_datapack_enabled', { ...where, filename, enabled }))}
                onRemove={() =>
                  change(
                    datapack,
                    present => moveToTrash([present], ({ filename }, forGood) => call('remove_datapack', { ...where, filename, forGood })),
                    false,
                  )
                }
              />
            ))}
          </ul>
        )}
      </LoadState>
      <footer className="flex shrink-0 border-t border-edge px-5 py-3">
        <Button
          icon={<FolderOpen />}
          onClick={() => call('open_dir', { instanceId, sub: `saves/${world.folder}/datapacks` }).catch(showError)}
        >
          {t('worlds.openFolder')}
        </Button>
      </footer>
    </div>
  )
}

interface RowProps {
  datapack: DatapackInfo
  onOpen: (() => void) | undefined
  onToggle: (enabled: boolean) => void
  onRemove: () => void
}

function Row({ datapack, onOpen, onToggle, onRemove }: RowProps) {
  const t = useTranslate()
  const { name, enabled, is_dir, size_bytes, source, icon_url } = datapack
  const Name = onOpen ? 'button' : 'span'
  return (
    <li className="flex h-15 items-center gap-3 border-b border-edge last:border-0">
      <span className={enabled ? '' : 'opacity-45'}>
        <ProjectIcon url={icon_url ?? null} size={40} />
      </span>
      <span className={`mr-auto min-w-0 ${enabled ? '' : 'opacity-60'}`}>
        <span className="flex items-center gap-2">
          <Name
            {...(onOpen && { type: 'button', onClick: onOpen, title: t('datapacks.viewChangeVersion') })}
            className={`truncate font-medium text-fg ${onOpen ? 'hover:underline' : ''}`}
          >
            {name}
          </Name>
          {source && <SourceBadge source={source} />}
        </span>
        <span className="block truncate text-xs text-muted">
          {is_dir ? t('datapacks.folder') : formatBytes(size_bytes)}
          {!enabled && t('datapacks.disabledSuffix')}
        </span>
      </span>
      <IconButton icon={<Trash2 />} title={t('common.remove')} size="sm" danger onClick={onRemove} />
      <OnOffSwitch checked={enabled} onChange={onToggle} />
    </li>
  )
}
