import { Blocks, ExternalLink, History, Image, Lock, Sun, Trash2, type LucideIcon } from 'lucide-react'
import { useId } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceLabel } from '../../native/links'
import type { InstalledMod } from '../../native/records'
import { ProjectIcon, SourceBadge } from '../../parts/browse/ProjectCard'
import { displayName } from '../../state/installedMods'
import { IconButton } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { OnOffSwitch } from '../../ui/fields'

export const rowHeight = 56

const glyphs: Record<string, LucideIcon> = { resourcepacks: Image, shaderpacks: Sun }

interface Props {
  mod: InstalledMod
  /** Why the pack's content stays as it is. */
  packIs: 'locked' | 'shared' | 'unlocked'
  /** Whether its versions show. */
  open: boolean
  onVersions: (mod: InstalledMod) => void
  onRemove: (mods: InstalledMod[]) => void
  onSwitch: (mods: InstalledMod[], enabled: boolean) => void
  onUnlock: () => void
}

export function ContentRow({ mod, packIs, open, onVersions, onRemove, onSwitch, onUnlock }: Props) {
  const t = useTranslate()
  const id = useId()
  const { managed, enabled, project_id } = mod
  const fixed = managed && packIs !== 'unlocked'
  const about = mod.description || (mod.filename === displayName(mod) ? '' : mod.filename)
  const managedHint = t(fixed ? 'mods.managedLocked' : 'mods.managedUnlocked')
  return (
    <div className="flex items-center gap-3" style={{ height: rowHeight }}>
      <span className={`shrink-0 ${enabled ? '' : 'opacity-45'}`}>
        <ProjectIcon url={mod.icon_url} size={40} fallback={glyphs[mod.category] ?? Blocks} />
      </span>
      <span
        title={project_id ? t('mods.viewOn', { source: sourceLabel(mod.source) }) : undefined}
        className={`mr-auto min-w-0 ${enabled ? '' : 'opacity-55'}`}
      >
        <span className="flex items-center gap-2">
          <span id={id} className="truncate font-medium text-fg">
            {displayName(mod)}
          </span>
          {mod.version && <span className="max-w-40 shrink-0 truncate font-mono text-2xs text-muted">{mod.version}</span>}
          {project_id && <ExternalLink className="size-3 shrink-0 text-muted opacity-0 transition-opacity group-hover/cell:opacity-100" />}
        </span>
        <span className="flex items-center gap-1.5">
          {project_id && <SourceBadge source={mod.source} />}
          <span className="truncate text-xs text-muted">{about}</span>
        </span>
      </span>
      {mod.missing && <Badge tone="warn">{t('mods.missing')}</Badge>}
      {managed && <Badge title={managedHint}>{t('mods.modpack')}</Badge>}
      {project_id && !fixed && (
        <IconButton icon={<History />} title={t('mods.changeVersion')} pressed={open} size="sm" onClick={() => onVersions(mod)} />
      )}
      {!managed && <IconButton icon={<Trash2 />} title={t('common.remove')} size="sm" danger onClick={() => onRemove([mod])} />}
      {!fixed ? (
        <span title={t(enabled ? 'mods.disable' : 'mods.enable')} className="flex">
          <OnOffSwitch checked={enabled} labelledBy={id} onChange={on => onSwitch([mod], on)} />
        </span>
      ) : (
        packIs === 'locked' && (
          <span className="grid w-9 place-items-center">
            <IconButton icon={<Lock />} title={t('mods.unlockToChange')} size="sm" onClick={onUnlock} />
          </span>
        )
      )}
    </div>
  )
}
