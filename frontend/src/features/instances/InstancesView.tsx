import { FolderPlus, LayoutGrid, Plus, Rows3, Sparkles, X } from 'lucide-react'
import { useMemo, useState, type KeyboardEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, InstanceFolder } from '../../native/records'
import { recall, remember } from '../../state/remember'
import { Button } from '../../ui/Button'
import { Chip } from '../../ui/Chip'
import { ConfirmDialog } from '../../ui/Dialog'
import { View } from '../../ui/layout'
import type { Anchor } from '../../ui/popup'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { useOpen } from '../../ui/useOpen'
import { useProgressiveList } from '../../ui/useProgressiveList'
import { allTags, arrange, dropIndexFor, newFolder } from './arrange'
import { CardMenu } from './CardMenu'
import { FolderSection } from './FolderSection'
import { InstanceCard, type CardActions } from './InstanceCard'
import { followArrows } from '../../ui/arrows'
import { useCardDrag } from './useCardDrag'
import { Welcome } from './Welcome'

export interface InstancesViewProps {
  instances: Instance[]
  showFeatured: boolean
  folders: InstanceFolder[]
  selectedId: string | null
  runningIds: ReadonlySet<string>
  maintainingIds: ReadonlySet<string>
  workingIds: ReadonlySet<string>
  /** The instance that a pack install is making. */
  installingId: string | null
  /** The name of the account that plays. */
  accountName: string | null
  onChangeFolders: (change: (folders: InstanceFolder[]) => InstanceFolder[]) => void
  onSaveInstance: (id: string, fields: Partial<Instance>) => void
  onSelect: (id: string) => void
  /** Shows the selected instance. */
  onShow: () => void
  onOpenSettings: (id: string) => void
  onShare: (id: string) => void
  onExport: (id: string) => void
  onAdd: () => void
  /** Shows modpacks to choose from. */
  onBrowse: () => void
  onAddAccount: () => void
  onPlay: (id: string) => void
  onDelete: (id: string) => void
}

export function InstancesView(props: InstancesViewProps) {
  const { folders, selectedId, runningIds, maintainingIds, workingIds, installingId, onChangeFolders, onAdd } = props
  const { onSaveInstance, onSelect, onShow, onOpenSettings, onShare, onExport } = props
  const t = useTranslate()
  const [compact, setCompact] = useCompactMode()
  const [chosenTag, setTag] = useState<string | null>(null)
  const instances = props.showFeatured ? props.instances : props.instances.filter(instance => !instance.featured)
  const find = (id: string | null) => instances.find(instance => instance.id === id)
  const [menu, setMenu] = useOpen<{ id: string; anchor: Anchor }>(({ id }) => find(id) !== undefined)
  const [deleting, setDeleting] = useOpen<string>(id => find(id) !== undefined)
  const [renaming, setRenaming] = useState<string | null>(null)
  const folderIds = folders.map(folder => folder.id)
  const { dragged, drag, sectionProps, leaveSections, isTarget } = useCardDrag(props.instances, folderIds, (id, folder_id) =>
    onSaveInstance(id, { folder_id }),
  )

  const actions = useMemo<CardActions>(
    () => ({
      open: id => {
        onSelect(id)
        onShow()
      },
      select: onSelect,
      show: onShow,
      openSettings: onOpenSettings,
      share: onShare,
      export: onExport,
      save: onSaveInstance,
      rename: setRenaming,
      openMenu: (id, anchor) => setMenu({ id, anchor }),
      filterBy: setTag,
      drag,
    }),
    [onSelect, onShow, onOpenSettings, onShare, onExport, onSaveInstance, drag, setMenu],
  )

  const tags = allTags(instances)
  const tag = tags.find(one => one === chosenTag) ?? null // it may have gone with its last instance
  const sections = arrange(instances, folders, tag)
  const inUse = (id: string) => [runningIds, maintainingIds, workingIds].some(ids => ids.has(id))

  const changeFolder = (id: string, fields: Partial<InstanceFolder>) =>
    onChangeFolders(all => all.map(folder => (folder.id === id ? { ...folder, ...fields } : folder)))
  const addFolder = () => {
    const folder = newFolder(t('instances.newFolder'))
    onChangeFolders(all => [...all, folder])
    setRenaming(folder.id)
    return folder.id
  }
  const deleteFolder = (id: string) => {
    for (const instance of props.instances) if (instance.folder_id === id) onSaveInstance(instance.id, { folder_id: null })
    onChangeFolders(all => all.filter(folder => folder.id !== id))
  }
  const inOrder = [sections.featured, sections.unfiled, ...sections.folders.map(section => section.instances)].flat()
  /** These draw at once; the others follow while the view fades in. */
  const first = new Set(inOrder.slice(0, 8))
  const present = new Set(useProgressiveList(inOrder).shown)
  const cards = (list: Instance[], folder?: string | null) => {
    const items = list.filter(instance => present.has(instance)).map(instance => (
      <InstanceCard
        key={instance.id}
        instance={instance}
        compact={compact}
        first={first.has(instance)}
        selected={instance.id === selectedId}
        running={runningIds.has(instance.id)}
        busy={
          !maintainingIds.has(instance.id) && !workingIds.has(instance.id) ? null
          : instance.id === installingId ? 'downloading'
          : 'updating'
        }
        renaming={instance.id === renaming}
        dragged={instance === dragged}
        actions={actions}
      />
    ))
    if (dragged && folder !== undefined && isTarget(folder))
      items.splice(
        dropIndexFor(list, dragged),
        0,
        <li
          key="drop"
          className="fade-in grid min-h-13 place-items-center rounded-card border-2 border-dashed border-ambrel-500/60 bg-ambrel-500/8 text-xs font-medium text-accent"
        >
          {t('instances.dropHere')}
        </li>,
      )
    return items
  }
  const list = `density-swap grid ${compact ? 'grid-cols-[repeat(auto-fill,minmax(215px,1fr))] gap-2' : 'grid-cols-[repeat(auto-fill,minmax(196px,1fr))] gap-3'}`

  const press = (event: KeyboardEvent<HTMLElement>) => {
    const card = (event.target as HTMLElement).closest<HTMLElement>('li[data-stop]')
    const instance = find(card?.dataset.stop ?? null)
    if (event.target instanceof HTMLInputElement) return
    if (followArrows(event)) event.preventDefault()
    else if (!instance || !card) return
    else if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) {
      event.preventDefault()
      setMenu({ id: instance.id, anchor: card.getBoundingClientRect() })
    } else if (event.key === 'F2' && !instance.featured) setRenaming(instance.id)
    else if (event.key === 'Delete' && !instance.featured && !inUse(instance.id)) setDeleting(instance.id)
  }

  if (instances.length === 0)
    return <Welcome accountName={props.accountName} onAdd={onAdd} onBrowse={props.onBrowse} onAddAccount={props.onAddAccount} />

  const menuInstance = find(menu?.id ?? null)
  const deletingInstance = find(deleting)
  return (
    <View
      title={t('instances.title')}
      // A promise: a button begins such work once in a double click.
      actions={<Toolbar {...{ compact, setCompact, onAdd }} onAddFolder={async () => addFolder()} />}
    >
      <div className="flex min-h-full flex-col gap-6 pt-1" onKeyDown={press} onDragOver={leaveSections}>
        {tags.length > 0 && (
          <div className="-mb-1 flex flex-wrap gap-1.5">
            {tags.map(one => (
              <Chip key={one} chosen={one === tag} onClick={() => setTag(one === tag ? null : one)}>
                {one}
              </Chip>
            ))}
            {tag !== null && (
              <Button variant="quiet" size="sm" icon={<X />} onClick={() => setTag(null)}>
                {t('instances.clear')}
              </Button>
            )}
          </div>
        )}

        {sections.featured.length > 0 && (
          <section>
            <h2 className="mb-3 flex items-center gap-2 font-semibold text-soft">
              <Sparkles className="size-4 text-accent" />
              {t('instances.featured')}
            </h2>
            <ul key={list} className={list}>
              {cards(sections.featured)}
            </ul>
          </section>
        )}

        <section {...sectionProps(null)}>
          <h2 className="mb-3 font-semibold text-soft">{t('instances.yours')}</h2>
          <ul key={list} className={list}>
            {cards(sections.unfiled, null)}
            <li className="flex">
              <button
                type="button"
                data-stop
                onClick={onAdd}
                className={`flex flex-1 items-center justify-center gap-2 rounded-card border border-dashed border-fg/20 font-medium text-muted transition-colors hover:border-ambrel-500/60 hover:bg-ambrel-500/5 hover:text-accent ${compact ? 'min-h-13' : 'min-h-26 flex-col'}`}
              >
                <Plus className={compact ? 'size-4' : 'size-6'} />
                {t('instances.newInstance')}
              </button>
            </li>
          </ul>
        </section>

        {sections.folders.map(({ folder, instances: inside }) => (
          <FolderSection
            key={folder.id}
            folder={folder}
            count={inside.length}
            open={!folder.collapsed}
            target={isTarget(folder.id)}
            dropProps={sectionProps(folder.id)}
            renaming={folder.id === renaming}
            onRename={on => setRenaming(on ? folder.id : null)}
            onChange={fields => changeFolder(folder.id, fields)}
            onDelete={() => deleteFolder(folder.id)}
          >
            {inside.length > 0 || isTarget(folder.id) ? (
              <ul key={list} className={list}>
                {cards(inside, folder.id)}
              </ul>
            ) : (
              <p className="p-3 text-center text-xs text-muted">{t('instances.emptyFolder')}</p>
            )}
          </FolderSection>
        ))}
      </div>

      {menu && menuInstance && (
        <CardMenu
          instance={menuInstance}
          anchor={menu.anchor}
          folders={folders}
          running={runningIds.has(menu.id)}
          inUse={inUse(menu.id)}
          actions={actions}
          onPlay={() => props.onPlay(menu.id)}
          onNewFolder={addFolder}
          onDelete={() => setDeleting(menu.id)}
          onClose={() => setMenu(null)}
        />
      )}
      {deletingInstance && (
        <ConfirmDialog
          danger
          title={t('instances.deleteTitle')}
          confirm={t('instances.delete')}
          onConfirm={() => props.onDelete(deletingInstance.id)}
          onClose={() => setDeleting(null)}
        >
          {t('instances.deleteBody', { name: deletingInstance.name })}
        </ConfirmDialog>
      )}
    </View>
  )
}

interface ToolbarProps {
  compact: boolean
  setCompact: (compact: boolean) => void
  onAddFolder: () => Promise<unknown>
  onAdd: () => void
}

function Toolbar({ compact, setCompact, onAddFolder, onAdd }: ToolbarProps) {
  const t = useTranslate()
  return (
    <>
      <SegmentedControl
        value={compact ? 'compact' : 'grid'}
        onChange={id => setCompact(id === 'compact')}
        options={[
          { id: 'grid', icon: <LayoutGrid />, title: t('instances.gridView') },
          { id: 'compact', icon: <Rows3 />, title: t('instances.compactView') },
        ]}
      />
      <Button icon={<FolderPlus />} onClick={onAddFolder}>
        {t('instances.newFolder')}
      </Button>
      <Button variant="primary" icon={<Plus />} onClick={onAdd}>
        {t('instances.newInstance')}
      </Button>
    </>
  )
}

const modeKey = 'xqv-instances-compact'

function useCompactMode() {
  const [compact, setCompact] = useState(() => recall(modeKey) === '1')
  const change = (on: boolean) => {
    setCompact(on)
    remember(modeKey, on ? '1' : '0')
  }
  return [compact, change] as const
}
