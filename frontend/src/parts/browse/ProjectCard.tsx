import { Check, Download, Package, Plus, type LucideIcon } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { SearchHit } from '../../native/records'
import { sourceLabel } from '../../native/links'
import { Spinner } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { pictureSource } from '../../ui/images'
import { Landscape } from '../../ui/Landscape'
import { placeAccent } from './accents'
import { ageOf, hitKey, shortNumber } from './browse'

export interface ProjectCardProps {
  hit: SearchHit
  onOpen: () => void
  /**
   * Installs the best version without opening the project, and answers whether it did. It reports its own failure, and
   * then rejects.
   */
  onInstall?: (() => Promise<boolean>) | undefined
  installed?: boolean
  featured?: boolean
  showSource?: boolean
}

export const SourceBadge = ({ source }: { source: string }) => (
  <span style={placeAccent(source)} className="own-accent inline-flex shrink-0">
    <Badge tone="accent">{sourceLabel(source)}</Badge>
  </span>
)

interface IconProps {
  url: string | null
  size: number
  /** Stands there when there is no picture. */
  fallback?: LucideIcon
}

export function ProjectIcon({ url, size, fallback: Fallback = Package }: IconProps) {
  const [broken, setBroken] = useState<string | null>(null)
  const shape = { width: size, height: size, borderRadius: size / 5 }
  if (url && url !== broken)
    return (
      <img
        src={pictureSource(url)}
        alt=""
        loading="lazy"
        onError={() => setBroken(url)}
        style={shape}
        className="shrink-0 border border-edge bg-ink-800 object-cover"
      />
    )
  return (
    <span style={shape} className="grid shrink-0 place-items-center border border-edge bg-ink-800 text-muted">
      <Fallback size={size * 0.45} strokeWidth={1.6} />
    </span>
  )
}

/** The project's large picture. One without gets a landscape, as its instance will. */
function Picture({ hit }: { hit: SearchHit }) {
  const [broken, setBroken] = useState(false)
  if (!hit.banner_url || broken) return <Landscape seed={hitKey(hit)} className="size-full" />
  return (
    <img src={pictureSource(hit.banner_url)} alt="" loading="lazy" decoding="async" onError={() => setBroken(true)} className="size-full object-cover" />
  )
}

/** A project with its large picture, for a grid. */
export function ProjectTile(props: ProjectCardProps) {
  const { hit } = props
  return (
    <article className="hover-lift cv-auto group relative flex flex-col [contain-intrinsic-height:auto_262px] overflow-hidden rounded-card border border-edge bg-ink-800">
      <OpenArea {...props} />
      <div className="relative aspect-video shrink-0 bg-ink-950">
        <Picture hit={hit} />
        <div className="absolute top-2 right-2 flex gap-1 *:bg-black/65 *:text-white">
          <Tags {...props} />
        </div>
      </div>
      <div className="flex grow flex-col px-3 pb-3">
        <div className="flex gap-2.5">
          <span className="relative -mt-4 shrink-0">
            <ProjectIcon url={hit.icon_url} size={46} />
          </span>
          <div className="min-w-0 pt-1.5">
            <h3 className="truncate text-base font-semibold text-fg">{hit.title}</h3>
            <Author hit={hit} />
          </div>
        </div>
        <p className="mt-2 mb-2.5 line-clamp-2 h-[34px] text-xs text-soft">{hit.description}</p>
        <Facts hit={hit} short />
      </div>
    </article>
  )
}

/** A project in one row, for a list. */
export function ProjectCard(props: ProjectCardProps) {
  const { hit } = props
  const t = useTranslate()
  return (
    <article className="group relative flex items-center gap-3.5 rounded-card border border-edge bg-ink-800 p-3 transition-colors hover:bg-ink-700">
      <OpenArea {...props} />
      <ProjectIcon url={hit.icon_url} size={64} />
      <div className="min-w-0 grow">
        <div className="flex items-baseline gap-2">
          <h3 className="truncate text-base font-semibold text-fg">{hit.title}</h3>
          <Author hit={hit} />
          <Tags {...props} />
          <span className="ml-auto shrink-0 text-xs text-accent opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
            {t('browse.details')}
          </span>
        </div>
        <p className="mt-0.5 mb-1.5 truncate text-xs text-soft">{hit.description}</p>
        <Facts hit={hit} />
      </div>
      {props.onInstall && <QuickInstall installed={props.installed ?? false} onInstall={props.onInstall} />}
    </article>
  )
}

/** Covers the card, so that all of it opens the project; other controls lie on top. */
const OpenArea = ({ hit, onOpen }: ProjectCardProps) => (
  <button type="button" data-stop aria-label={hit.title} onClick={onOpen} className="absolute inset-0 z-1 rounded-card -outline-offset-2!" />
)

function Author({ hit }: { hit: SearchHit }) {
  const t = useTranslate()
  return hit.author ? <p className="truncate text-xs text-muted">{t('browse.byAuthor', { author: hit.author })}</p> : null
}

function Tags({ hit, installed, featured, showSource }: ProjectCardProps) {
  const t = useTranslate()
  return (
    <>
      {showSource && <SourceBadge source={hit.source} />}
      {installed && <Badge>{t('versionList.installed')}</Badge>}
      {featured && <Badge>{t('instances.featured')}</Badge>}
    </>
  )
}

function Facts({ hit, short }: { hit: SearchHit; short?: boolean }) {
  const t = useTranslate()
  const age = ageOf(hit.date_modified)
  return (
    <p className="flex h-4.5 items-center gap-2.5 text-2xs whitespace-nowrap text-muted">
      <span className="flex shrink-0 items-center gap-1" title={t('addContent.downloads', { count: hit.downloads.toLocaleString() })}>
        <Download className="size-3" />
        {short ? shortNumber(hit.downloads) : t('addContent.downloads', { count: shortNumber(hit.downloads) })}
      </span>
      {age && <span className="shrink-0">{t(age.key, { count: age.count })}</span>}
      <span className="truncate">{hit.categories.slice(0, 3).join(', ')}</span>
    </p>
  )
}

function QuickInstall({ installed, onInstall }: { installed: boolean; onInstall: () => Promise<boolean> }) {
  const t = useTranslate()
  const [state, setState] = useState<'idle' | 'busy' | 'done'>('idle')
  const install = async () => {
    if (state === 'busy') return
    setState('busy')
    await onInstall().then(
      done => setState(done ? 'done' : 'idle'),
      () => setState('idle'),
    )
  }
  if (installed || state === 'done')
    return (
      <span title={t('versionList.installed')} className="grid size-9 shrink-0 place-items-center text-patina-400">
        <Check className="size-5" />
      </span>
    )
  return (
    <button
      type="button"
      title={t('addContent.quickInstall')}
      aria-label={t('addContent.quickInstall')}
      aria-busy={state === 'busy'}
      onClick={() => void install()}
      className="ambrel-btn pressable relative z-2 grid size-9 shrink-0 place-items-center rounded-control [&>svg]:size-4.5"
    >
      {state === 'busy' ? <Spinner /> : <Plus />}
    </button>
  )
}
