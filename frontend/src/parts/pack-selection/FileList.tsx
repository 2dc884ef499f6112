import { ChevronRight, File, Folder, FolderOpen } from 'lucide-react'
import { useCallback, useMemo, useState, type KeyboardEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import { VirtualList } from '../../ui/VirtualItems'
import { chosenRows, filesAt, shownRows, type FileRow } from './fileTree'
import { ListHead, listLook } from './ListHead'
import type { PackChoice } from './packChoice'
import { useChecks } from './useChecks'

interface Props {
  rows: readonly FileRow[]
  chosen: ReadonlySet<string>
  choice: PackChoice
  isCurrent: boolean
}

/** The files of an instance as a tree. The arrow keys open and close folders. */
export function FileList({ rows, chosen: files, choice, isCurrent }: Props) {
  const t = useTranslate()
  const [search, setSearch] = useState('')
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set())
  const shown = useMemo(() => shownRows(rows, open, search), [rows, open, search])
  const keys = useMemo(() => shown.map(row => row.path), [shown])
  const searching = search.trim() !== ''
  const found = useMemo(() => (searching ? new Set(keys) : null), [searching, keys])
  const { chosen, partly, empty } = useMemo(() => chosenRows(rows, files, found), [rows, files, found])
  const checks = useChecks({
    keys,
    chosen,
    partly,
    // What a search hides stays as it is.
    onChange: (paths, on) => choice.tick([...filesAt(rows, paths)].filter(path => !found || found.has(path)), on),
  })
  const selection = searching ? checks : { ...checks, clear: () => choice.tickNone('files') }

  const isOpen = useCallback((row: FileRow) => searching || open.has(row.path), [open, searching])
  const setFolder = (row: FileRow, on: boolean) => {
    const next = new Set(open)
    if (on) next.add(row.path)
    else next.delete(row.path)
    setOpen(next)
  }
  const press = (event: KeyboardEvent) => {
    const cell = (event.target as Element).closest<HTMLElement>('[data-cell]')
    const row = shown[Number(cell?.dataset.cell)]
    if (!row?.isFolder || (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft')) return
    event.preventDefault()
    setFolder(row, event.key === 'ArrowRight')
  }
  const draw = useCallback((row: FileRow) => <Row row={row} open={isOpen(row)} />, [isOpen])
  return (
    <div className="flex min-h-0 flex-1 flex-col" onKeyDownCapture={press}>
      <ListHead
        selection={selection}
        rows={keys.filter(path => !empty.has(path))}
        search={search}
        searchLabel={t('instanceSettings.export.modal.search')}
        onSearch={setSearch}
        busy={!isCurrent}
        onReload={() => choice.reload()}
      />
      <VirtualList
        label={t('instanceSettings.export.modal.configs')}
        items={shown}
        itemKey={pathOf}
        rowHeight={32}
        selection={selection}
        onOpen={row => (row.isFolder ? setFolder(row, !open.has(row.path)) : selection.toggle(row.path))}
        className={listLook(isCurrent)}
      >
        {draw}
      </VirtualList>
    </div>
  )
}

const pathOf = (row: FileRow) => row.path

function Row({ row, open }: { row: FileRow; open: boolean }) {
  const Icon = !row.isFolder ? File : open ? FolderOpen : Folder
  return (
    <div className="flex h-8 items-center gap-2" style={{ paddingLeft: row.depth * 18 }}>
      <ChevronRight
        className={`size-3.5 shrink-0 text-muted transition-transform ${row.isFolder ? '' : 'invisible'} ${open ? 'rotate-90' : ''}`}
      />
      <Icon className={`size-4 shrink-0 ${row.isFolder ? 'text-accent' : 'text-muted'}`} />
      <span className="mr-auto truncate text-fg" title={row.path}>
        {row.name}
      </span>
      <span className="shrink-0 text-2xs text-muted tabular-nums">{formatBytes(row.size)}</span>
    </div>
  )
}
