import { Blocks, Image, PackageOpen, Sun, type LucideIcon } from 'lucide-react'
import { useCallback, useEffect, useMemo, useState, type SyntheticEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ExportTreeMod } from '../../native/records'
import { displayName, fillInfos, useInstalledMods } from '../../state/installedMods'
import { Chip } from '../../ui/Chip'
import { ToggleRow } from '../../ui/fields'
import { EmptyState } from '../../ui/states'
import { VirtualList } from '../../ui/VirtualItems'
import { ProjectIcon, SourceBadge } from '../browse/ProjectCard'
import { DescriptionField } from './DescriptionField'
import { modeOf, withChoice, withMode, type Draft, type ModMode } from './draft'
import { ListHead, listLook } from './ListHead'
import type { PackChoice } from './packChoice'
import { useChecks } from './useChecks'

interface Props {
  instanceId: string
  mods: readonly ExportTreeMod[]
  draft: Draft
  /** Whether the pack's format knows flavours, and descriptions of what is optional. */
  rich: boolean
  choice: PackChoice
  isCurrent: boolean
}

/** The mods, resource packs and shaders that a pack refers to. */
export function ModList({ instanceId, mods, draft, rich, choice, isCurrent }: Props) {
  const t = useTranslate()
  const [search, setSearch] = useState('')
  const named = useNames(instanceId, mods)
  /** Mods that are to belong to flavours, before any is chosen for them. */
  const [inFlavors, setInFlavors] = useState<ReadonlySet<string>>(new Set())
  const wanted = search.trim().toLowerCase()
  const shown = useMemo(() => named.filter(({ label }) => label.toLowerCase().includes(wanted)), [named, wanted])
  const keys = useMemo(() => shown.map(mod => mod.path), [shown])
  const checks = useChecks({
    keys,
    chosen: draft.mods,
    onChange: (paths, on) => choice.tick(paths, on),
  })
  const selection = wanted ? checks : { ...checks, clear: () => choice.tickNone('mods') }
  const draw = useCallback(
    (mod: NamedMod) => {
      const mode = modeOf(draft, mod.path)
      const setMode = (mode: ModMode) => {
        setInFlavors(all => new Set([...all].filter(path => path !== mod.path).concat(mode === 'flavor' ? mod.path : [])))
        choice.describe(details => withMode(details, mod.path, mode))
      }
      const shownMode = mode === 'always' && draft.unsup && inFlavors.has(mod.path) ? 'flavor' : mode
      return <Row {...{ mod, draft, rich, choice, setMode }} mode={shownMode} />
    },
    [draft, rich, choice, inFlavors],
  )
  if (mods.length === 0) return <EmptyState icon={<PackageOpen />} title={t('instanceSettings.export.modal.noMods')} text={t('instanceSettings.export.modal.noModsHint')} />
  return (
    <>
      <ListHead
        selection={selection}
        rows={keys}
        search={search}
        searchLabel={t('instanceSettings.export.modal.searchMods')}
        onSearch={setSearch}
        busy={!isCurrent}
        onReload={() => choice.reload()}
      />
      <VirtualList
        label={t('instanceSettings.export.modal.mods')}
        items={shown}
        itemKey={pathOf}
        rowHeight={44}
        selection={selection}
        className={listLook(isCurrent)}
      >
        {draw}
      </VirtualList>
    </>
  )
}

interface NamedMod extends ExportTreeMod {
  label: string
  icon: string | null
}
const pathOf = (mod: ExportTreeMod) => mod.path
const glyphs: Record<string, LucideIcon> = { resourcepacks: Image, shaderpacks: Sun }

/** The mods with their names and pictures, as far as they are known. */
function useNames(instanceId: string, mods: readonly ExportTreeMod[]): NamedMod[] {
  const installed = useInstalledMods(instanceId).value
  const isLoaded = installed !== undefined
  useEffect(() => {
    if (!isLoaded) return
    const stop = new AbortController()
    void fillInfos(instanceId, installed, stop.signal)
    return () => stop.abort()
  }, [isLoaded]) // eslint-disable-line
  return useMemo(() => {
    const known = new Map(installed?.map(mod => [mod.path, mod]))
    return mods.map(mod => {
      const found = known.get(mod.path)
      return { ...mod, label: found ? displayName(found) : mod.name, icon: found?.icon_url ?? null }
    })
  }, [installed, mods])
}

interface RowProps {
  mod: NamedMod
  mode: ModMode
  draft: Draft
  rich: boolean
  choice: PackChoice
  setMode: (mode: ModMode) => void
}

const modes = {
  always: 'instanceSettings.export.modal.mode_always',
  optional: 'instanceSettings.export.modal.mode_optional',
  flavor: 'instanceSettings.export.modal.mode_flavor',
} as const

function Row({ mod, mode, draft, rich, choice, setMode }: RowProps) {
  const t = useTranslate()
  const taken = draft.mods.has(mod.path)
  const flavors = rich && draft.unsup && draft.flavors.groups.length > 0
  return (
    <div>
      <div className="flex h-11 items-center gap-2.5">
        <ProjectIcon url={mod.icon} size={28} fallback={glyphs[mod.category] ?? Blocks} />
        <span title={mod.filename} className={`mr-auto truncate ${taken ? 'text-fg' : 'text-muted'}`}>
          {mod.label}
        </span>
        {taken && !flavors && (
          <span className="shrink-0">
            <Chip chosen={mode === 'optional'} onClick={() => setMode(mode === 'optional' ? 'always' : 'optional')}>
              {t('instanceSettings.export.modal.makeOptional')}
            </Chip>
          </span>
        )}
        {taken && flavors && (
          <span role="group" className="flex shrink-0 gap-1">
            {(Object.keys(modes) as ModMode[]).map(one => (
              <Chip key={one} chosen={mode === one} onClick={() => setMode(one)}>
                {t(modes[one])}
              </Chip>
            ))}
          </span>
        )}
        <SourceBadge source={mod.source} />
      </div>
      {taken && mode === 'optional' && rich && <Optional {...{ mod, draft, choice }} rich={draft.unsup} />}
      {taken && mode === 'flavor' && flavors && <Flavors {...{ mod, draft, choice }} />}
    </div>
  )
}

/** What belongs to a row, and does not tick it. */
const panel = { className: 'mr-1 mb-2 ml-9 flex flex-col gap-2 rounded-control border border-edge bg-ink-950/40 p-2.5 cursor-default', onClick: (event: SyntheticEvent) => event.stopPropagation() }

type PanelProps = Pick<RowProps, 'mod' | 'draft' | 'choice'>

function Optional({ mod: { path }, draft, choice, rich }: PanelProps & { rich: boolean }) {
  const t = useTranslate()
  const entry = draft.optional[path]!
  const change = (fields: Partial<typeof entry>) =>
    choice.describe(({ optional }) => ({ optional: { ...optional, [path]: { ...(optional[path] ?? entry), ...fields } } }))
  return (
    <div {...panel}>
      <ToggleRow label={t('instanceSettings.export.modal.optionalDefaultOn')} checked={entry.default} onChange={on => change({ default: on })} />
      <DescriptionField
        value={entry.description}
        onChange={description => change({ description })}
        placeholder={t('instanceSettings.export.modal.optionalDescPlaceholder')}
        rich={rich}
      />
    </div>
  )
}

function Flavors({ mod: { path }, draft: { flavors }, choice: pack }: PanelProps) {
  const t = useTranslate()
  const assigned = flavors.assignments[path] ?? []
  return (
    <div {...panel}>
      {flavors.groups.map(group => (
        <div key={group.id} role="group" className="flex flex-wrap items-center gap-1.5">
          <span className="mr-1 text-xs text-muted">{group.name || group.id}</span>
          {group.choices.map(({ id, name }) => (
            <Chip key={id} chosen={assigned.includes(id)} onClick={() => pack.describe(now => withChoice(now, path, id, !assigned.includes(id)))}>
              {name || t('instanceSettings.export.modal.unnamedChoice')}
            </Chip>
          ))}
        </div>
      ))}
    </div>
  )
}
