import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { FilterButton } from '../../ui/FilterButton'
import { Menu, MenuHeading, MenuItem } from '../../ui/Menu'
import type { Anchor } from '../../ui/popup'
import { SearchField } from '../../ui/SearchField'
import { TabBar } from '../../ui/Tabs'
import { categories, type Filters } from './content'

interface Props {
  mods: readonly InstalledMod[]
  filters: Filters
  onChange: (filters: Filters) => void
}

const choices = [
  {
    name: 'source',
    label: 'mods.sourceLabel',
    options: { all: 'mods.all', modrinth: 'mods.modrinth', curseforge: 'mods.curseforge', local: 'mods.local' },
  },
  { name: 'status', label: 'mods.statusLabel', options: { all: 'mods.all', enabled: 'mods.enabled', disabled: 'mods.disabled' } },
  { name: 'origin', label: 'mods.originLabel', options: { all: 'mods.all', modpack: 'mods.modpack', user: 'mods.addedByYou' } },
] as const

export function ContentFilters({ mods, filters, onChange }: Props) {
  const t = useTranslate()
  const [menu, setMenu] = useState<Anchor | null>(null)
  const count = (category: string) => mods.filter(mod => mod.category === category).length
  const active = choices.filter(({ name }) => filters[name] !== 'all').length
  return (
    <div className="flex items-center gap-2 px-7 pb-4">
      <TabBar
        id="content"
        value={filters.category}
        onChange={category => onChange({ ...filters, category })}
        tabs={[
          { id: 'all', label: t('mods.all'), count: mods.length },
          ...categories.map(({ id, label }) => ({ id, label: t(label), count: count(id) })),
        ]}
      />
      <SearchField
        value={filters.text}
        onChange={text => onChange({ ...filters, text })}
        placeholder={t('mods.searchPlaceholder')}
        className="grow"
      />
      <FilterButton
        active={active}
        pressed={menu !== null || active > 0}
        onClick={event => setMenu(event.currentTarget.getBoundingClientRect())}
      />
      {menu && (
        <Menu anchor={menu} align="right" onClose={() => setMenu(null)}>
          {choices.map(({ name, label, options }) => (
            <div key={name} role="group" aria-label={t(label)}>
              <MenuHeading>{t(label)}</MenuHeading>
              {Object.entries(options).map(([value, text]) => (
                <MenuItem key={value} checked={filters[name] === value} onClick={() => onChange({ ...filters, [name]: value })}>
                  {t(text)}
                </MenuItem>
              ))}
            </div>
          ))}
        </Menu>
      )}
    </div>
  )
}
