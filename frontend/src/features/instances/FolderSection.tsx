import { ChevronDown, EllipsisVertical, Folder } from 'lucide-react'
import { useState, type DragEvent, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstanceFolder } from '../../native/records'
import { accentStyle } from '../../theme/accent'
import { IconButton } from '../../ui/Button'
import { Collapsible } from '../../ui/layout'
import type { Anchor } from '../../ui/popup'
import { FolderMenu } from './FolderMenu'
import { RenameField, useClickOrDoubleClick } from './names'

interface Props {
  folder: InstanceFolder
  count: number
  open: boolean
  /** Whether a card that hovers over the folder can be dropped here. */
  target: boolean
  dropProps: Record<'onDragEnter' | 'onDragOver' | 'onDrop', (event: DragEvent) => void>
  renaming: boolean
  onRename: (renaming: boolean) => void
  onChange: (fields: Partial<InstanceFolder>) => void
  onDelete: () => void
  children: ReactNode
}

export function FolderSection(props: Props) {
  const { folder, count, open, target, dropProps, renaming, onRename, onChange, onDelete, children } = props
  const { name, color, collapsed } = folder
  const t = useTranslate()
  const [menu, setMenu] = useState<Anchor | null>(null)
  const toggle = () => onChange({ collapsed: !collapsed })
  const clicks = useClickOrDoubleClick(toggle, () => onRename(true))
  return (
    <section
      {...dropProps}
      aria-label={name}
      className={`own-accent overflow-hidden rounded-card border border-edge transition-colors ${target ? 'bg-ambrel-500/12' : 'bg-ambrel-500/5'}`}
      style={color ? accentStyle(color) : {}}
    >
      <header
        data-stop
        className={`group flex h-10 items-center gap-2 border-b bg-ambrel-500/10 pr-1.5 transition-colors ${open ? 'border-ambrel-500/20' : 'border-transparent'}`}
      >
        <button
          type="button"
          aria-expanded={open}
          aria-label={name}
          onClick={toggle}
          className={`flex h-full min-w-0 items-center gap-2 pl-3.5 text-left -outline-offset-2! ${renaming ? '' : 'flex-1'}`}
        >
          <ChevronDown className={`size-4 shrink-0 text-muted transition-transform ${open ? '' : '-rotate-90'}`} />
          <Folder className="size-4 shrink-0 text-accent" fill="currentColor" fillOpacity={0.25} />
          {!renaming && (
            <>
              <span title={t('instances.doubleClickRename')} {...clicks} className="truncate font-semibold text-fg">
                {name}
              </span>
              <span className="rounded-full bg-ambrel-500/15 px-2 text-2xs font-medium text-accent tabular-nums">{count}</span>
            </>
          )}
        </button>
        {renaming && (
          <RenameField
            name={name}
            onRename={text => onChange({ name: text })}
            onClose={() => onRename(false)}
            className="mr-auto w-64 font-semibold"
          />
        )}
        <IconButton
          size="sm"
          icon={<EllipsisVertical />}
          title={t('instances.folderOptions')}
          onClick={event => setMenu(event.currentTarget.getBoundingClientRect())}
          className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100"
        />
      </header>
      <Collapsible open={open}>
        <div className="p-3">{children}</div>
      </Collapsible>
      {menu && <FolderMenu folder={folder} anchor={menu} onChange={onChange} onDelete={onDelete} onClose={() => setMenu(null)} />}
    </section>
  )
}
