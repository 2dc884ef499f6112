import { Check, EllipsisVertical, FolderOpen, History, Settings, Star } from 'lucide-react'
import { memo, type MouseEvent, type ReactNode } from 'react'
import { daysAgo } from '../../i18n/ago'
import { useLocale, useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { call } from '../../native/transport'
import { loaderLabel } from '../../parts/version-picker/loaders'
import { showError } from '../../state/ui'
import { IconButton, Spinner, StarButton } from '../../ui/Button'
import { Chip } from '../../ui/Chip'
import { InstanceBanner, InstanceIcon } from '../../ui/instancePictures'
import { anchorAt, type Anchor } from '../../ui/popup'
import { useNear } from '../../ui/useNear'
import { RenameField, useClickOrDoubleClick } from './names'

/** What a card can ask for. The functions stay the same, so that a card draws again only when it changes. */
export interface CardActions {
  /** Selects and shows the instance. */
  open: (id: string) => void
  select: (id: string) => void
  /** Shows the selected instance. */
  show: () => void
  openSettings: (id: string) => void
  save: (id: string, fields: Partial<Instance>) => void
  /** With null the field for the new name closes. */
  rename: (id: string | null) => void
  openMenu: (id: string, anchor: Anchor) => void
  filterBy: (tag: string) => void
  share: (id: string) => void
  export: (id: string) => void
  drag: (id: string | null) => void
}

export interface CardProps {
  instance: Instance
  compact: boolean
  /** Draws at once, instead of when it comes near to what is visible. */
  first: boolean
  selected: boolean
  running: boolean
  /** What is being done to the instance. */
  busy: 'downloading' | 'updating' | null
  renaming: boolean
  dragged: boolean
  actions: CardActions
}

export const InstanceCard = memo(function InstanceCard(props: CardProps) {
  const { instance, compact, first, selected, dragged, actions } = props
  const { id, featured } = instance
  const [card, near] = useNear<HTMLLIElement>(first)
  const openMenu = (event: MouseEvent) => {
    event.preventDefault()
    actions.openMenu(id, anchorAt(event.clientX, event.clientY))
  }
  const Content = compact ? Row : Tile
  return (
    <li
      ref={card}
      data-stop={id}
      aria-current={selected}
      draggable={!featured && !props.renaming}
      onDragStart={event => {
        event.dataTransfer.effectAllowed = 'move'
        event.dataTransfer.setData('text/plain', instance.name)
        requestAnimationFrame(() => actions.drag(id)) // once the picture that follows the pointer is taken
      }}
      onDragEnd={() => actions.drag(null)}
      onClick={() => props.renaming || actions.open(id)}
      onContextMenu={openMenu}
      className={`group hover-lift relative flex cursor-pointer rounded-card border border-edge bg-ink-850 aria-[current=true]:border-ambrel-500 aria-[current=true]:ring-1 aria-[current=true]:ring-ambrel-500 ${compact ? 'h-14' : 'h-53'} ${dragged ? 'opacity-0' : ''}`}
    >
      {near && <Content {...props} />}
    </li>
  )
})

const runningDot = <span className="size-1.5 animate-pulse rounded-full bg-patina-400" />

function Tile(props: CardProps) {
  const { instance, selected, running, busy, actions } = props
  const { id, icon, tags } = instance
  const t = useTranslate()
  return (
    <div className="flex min-w-0 flex-1 flex-col">
      <div className="h-21 shrink-0 overflow-hidden rounded-t-[11px]">
        <InstanceBanner instance={instance} className="block size-full" />
      </div>
      {busy && (
        <span className="absolute top-2 left-2 flex h-6 items-center gap-1.5 rounded-full bg-ink-950/85 px-2.5 text-2xs font-medium text-fg">
          <Spinner className="size-3 text-accent" />
          {t(busy === 'downloading' ? 'instances.downloading' : 'instances.updating')}
        </span>
      )}
      <div className="relative -mt-9 flex items-end pr-4 pl-3">
        <span className="rounded-[15px] bg-ink-850 p-1">
          <InstanceIcon value={icon} seed={id} size={56} />
        </span>
        <LastPlayed date={instance.last_played} />
      </div>
      <div className="flex min-w-0 flex-1 flex-col px-4 pt-1 pb-3.5">
        <CardName {...props} className="block truncate text-base leading-5 font-semibold" />
        <Version instance={instance}>
          {tags.length > 0 && (
            <span className="ml-auto flex h-[19px] min-w-0 flex-wrap justify-end gap-x-1 gap-y-2 overflow-hidden">
              {tags.slice(0, 3).map(tag => (
                <Chip key={tag} tabIndex={-1} onClick={() => actions.filterBy(tag)}>
                  {tag}
                </Chip>
              ))}
            </span>
          )}
        </Version>
        <div className="mt-auto flex items-center gap-1.5 pt-3">
          <button
            type="button"
            tabIndex={-1} // the name does the same
            className={`pressable flex h-7 flex-1 items-center justify-center gap-1.5 rounded-control text-xs font-medium transition-colors ${running ? 'bg-patina-500/14 text-patina-400' : selected ? 'bg-ambrel-500/16 text-accent' : 'bg-fg/6 text-soft group-hover:bg-fg/10 group-hover:text-fg'}`}
          >
            {running && runningDot}
            {t(running ? 'instances.running' : selected ? 'instances.selected' : 'instances.select')}
          </button>
          <SettingsButton {...props} />
        </div>
      </div>
      <div className="absolute top-2 right-2 flex gap-1 *:bg-ink-950/80! *:text-fg *:opacity-0 *:hover:bg-ink-950! *:aria-pressed:text-accent *:aria-pressed:opacity-100! group-focus-within:*:opacity-100 group-hover:*:opacity-100">
        <IconButton
          size="sm"
          icon={<FolderOpen />}
          title={t('instances.openGameFolder')}
          onClick={only(() => void call('open_instance_dir', { instanceId: id }).catch(showError))}
        />
        <MenuButton {...props} />
        <PinButton {...props} />
      </div>
    </div>
  )
}

function Row(props: CardProps) {
  const { instance, selected, running, busy } = props
  const t = useTranslate()
  return (
    <div className="flex min-w-0 flex-1 items-center gap-2.5 py-2 pr-1.5 pl-2.5">
      <InstanceIcon value={instance.icon} seed={instance.id} size={36} />
      <div className="min-w-0 flex-1">
        <CardName {...props} className="block truncate font-medium" />
        <Version instance={instance}>{busy && <Spinner className="size-3 shrink-0 text-accent" />}</Version>
      </div>
      <span className="flex shrink-0 items-center gap-1.5 pr-1 text-2xs font-medium text-accent group-focus-within:hidden group-hover:hidden [&>svg]:size-4">
        {running ? (
          <>
            {runningDot}
            <span className="text-patina-400">{t('instances.running')}</span>
          </>
        ) : selected ? (
          <Check aria-label={t('instances.selected')} />
        ) : (
          instance.pinned && !instance.featured && <Star fill="currentColor" />
        )}
      </span>
      <div className="hidden group-focus-within:flex group-hover:flex">
        <PinButton {...props} />
        <MenuButton {...props} />
        <SettingsButton {...props} />
      </div>
    </div>
  )
}

/** Keeps a click from choosing the card as well. */
const only = (act: (event: MouseEvent) => void) => (event: MouseEvent) => {
  event.stopPropagation()
  act(event)
}

function CardName({ instance, renaming, actions, className }: CardProps & { className: string }) {
  const t = useTranslate()
  const { id, name, featured } = instance
  const clicks = useClickOrDoubleClick(actions.show, () => actions.rename(id))
  if (renaming)
    return (
      <RenameField
        name={name}
        onRename={text => actions.save(id, { name: text })}
        onClose={() => actions.rename(null)}
        className={`-my-1 -ml-1.5 w-[calc(100%+12px)] ${className}`}
      />
    )
  return (
    <button
      type="button"
      title={featured ? name : `${name}\n${t('instances.doubleClickRename')}`} // the name may be cut
      {...clicks}
      onClick={only(event => {
        actions.select(id)
        if (featured) actions.show()
        else clicks.onClick(event)
      })}
      className="max-w-full text-left text-fg outline-none! after:pointer-events-none after:absolute after:inset-0 after:rounded-card focus-visible:after:outline-2 focus-visible:after:outline-offset-2 focus-visible:after:outline-ambrel-500"
    >
      <span className={className}>{name}</span>
    </button>
  )
}

function LastPlayed({ date }: { date: string | null }) {
  const t = useTranslate()
  const locale = useLocale()
  const ago = date && daysAgo(date, locale)
  if (!ago) return null
  return (
    <span title={t('instances.lastPlayed', { ago })} className="mb-1.5 ml-auto flex items-center gap-1 truncate pl-2 text-2xs text-muted">
      <History className="size-3 shrink-0" />
      {ago}
    </span>
  )
}

function Version({ instance, children }: { instance: Instance; children?: ReactNode }) {
  return (
    <span className="mt-0.5 flex items-center gap-1.5 text-xs text-muted">
      <span className="shrink-0 rounded-[5px] bg-ambrel-500/13 px-1.5 text-2xs font-medium text-accent">
        {loaderLabel(instance.loader)}
      </span>
      <span className="shrink-0">{instance.minecraft_version}</span>
      {children}
    </span>
  )
}

function SettingsButton({ instance, actions }: CardProps) {
  const t = useTranslate()
  return (
    <IconButton
      size="sm"
      icon={<Settings />}
      title={t('instances.settings')}
      onClick={only(() => actions.openSettings(instance.id))}
    />
  )
}

function PinButton({ instance: { id, pinned, featured }, actions }: CardProps) {
  const t = useTranslate()
  if (featured) return null
  return (
    <StarButton
      starred={pinned}
      title={t(pinned ? 'instances.unpin' : 'instances.pin')}
      onClick={() => actions.save(id, { pinned: !pinned })}
    />
  )
}

function MenuButton({ instance: { id, featured }, actions }: CardProps) {
  const t = useTranslate()
  if (featured) return null
  return (
    <IconButton
      size="sm"
      icon={<EllipsisVertical />}
      title={t('instances.moveToFolder')}
      onClick={only(event => actions.openMenu(id, event.currentTarget.getBoundingClientRect()))}
    />
  )
}
