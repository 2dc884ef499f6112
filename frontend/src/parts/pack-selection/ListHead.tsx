import { RefreshCw } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { IconButton } from '../../ui/Button'
import { Checkbox } from '../../ui/Checkbox'
import { SearchField } from '../../ui/SearchField'
import type { Selection } from '../../ui/selection'

interface Props {
  selection: Selection
  /** The rows that show and can be chosen. */
  rows: readonly string[]
  search: string
  searchLabel: string
  onSearch: (text: string) => void
  busy: boolean
  onReload: () => void
}

/** Below it. An old list does not take ticks; mostly the new one is there before one sees that. */
export const listLook = (isCurrent: boolean) =>
  `menu-scroll overflow-y-auto py-1.5 transition-opacity ${isCurrent ? '' : 'opacity-50 delay-200'}`

/** Above a list of things to take: all of them or none, a search, and a fresh look at what is there. */
export function ListHead({ selection, rows, search, searchLabel, onSearch, busy, onReload }: Props) {
  const t = useTranslate()
  const { chosen, partly } = selection
  const count = rows.filter(key => chosen.has(key)).length
  const all = rows.length > 0 && count === rows.length
  const checked = all || ((count > 0 || rows.some(key => partly?.has(key))) && 'mixed')
  return (
    <div className="flex shrink-0 items-center gap-2 border-b border-edge pb-2.5 pl-2.5">
      <span className="mr-auto">
        <Checkbox
          checked={checked}
          disabled={rows.length === 0}
          onChange={on => (on ? selection.all() : selection.clear())}
          label={t(all ? 'instanceSettings.export.modal.selectNone' : 'instanceSettings.export.modal.selectAll')}
        />
      </span>
      <SearchField value={search} onChange={onSearch} placeholder={searchLabel} className="w-56" />
      <IconButton
        icon={<RefreshCw className={busy ? 'animate-spin' : ''} />}
        title={t('instanceSettings.export.modal.refresh')}
        disabled={busy}
        onClick={onReload}
      />
    </div>
  )
}
