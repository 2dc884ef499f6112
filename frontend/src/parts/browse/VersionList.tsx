import { Check, ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { sourceUrl } from '../../native/links'
import type { ContentVersion } from '../../native/records'
import { call } from '../../native/transport'
import { useNative, type Loaded } from '../../state/useNative'
import { Button, Spinner } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { Collapsible, Skeleton } from '../../ui/layout'
import { MarkdownText } from '../../ui/MarkdownText'
import { LoadFailed } from '../../ui/states'
import { loadersOf } from '../version-picker/loaders'
import { gameVersionsOf } from './browse'

interface Project {
  /** Empty when no instance is meant. */
  instanceId: string
  projectId: string
  source: string
}

interface Props extends Project {
  versions: Loaded<ContentVersion[]>
  /** The id of the version that is being installed, or any other word while the owner is busy. */
  busy: string | null
  onPick: (versionId: string) => void
  actionLabel?: string
  installedVersion?: string | null
  locked?: boolean
  showLatestBadge?: boolean
}

/** The versions of a project with their changelogs. A picked one counts as pending until `busy` ends. */
export function VersionList(props: Props) {
  const { versions: list, busy, onPick, actionLabel, installedVersion, locked, showLatestBadge, ...project } = props
  const t = useTranslate()
  const [open, setOpen] = useState<string | null>(null)
  const [picked, setPicked] = useState<string | null>(null)
  const [lastBusy, setLastBusy] = useState(busy)
  if (busy !== lastBusy) {
    setLastBusy(busy)
    if (busy === null) setPicked(null)
  }

  const versions = list.value
  if (list.error && !versions) return <LoadFailed error={list.error} onRetry={list.reload} />
  if (!versions)
    return (
      <div aria-busy className="flex flex-col gap-2">
        {Array.from({ length: 6 }, (_, index) => (
          <Skeleton key={index} className="h-14 w-full rounded-card" />
        ))}
      </div>
    )
  if (versions.length === 0) return <p className="py-10 text-center text-muted">{t('versionList.noVersions')}</p>
  return (
    <ul className="flex flex-col gap-2">
      {versions.map((version, index) => {
        const id = version.version_id
        const toggle = () => setOpen(open === id ? null : id)
        const installing = id === busy || id === picked
        return (
          <li key={id} className="cv-auto rounded-card border border-edge bg-ink-800 [contain-intrinsic-height:auto_58px]">
            <div className="flex min-h-14 items-center gap-3 pr-3">
              <button
                type="button"
                title={t('changelog.title')}
                aria-expanded={open === id}
                onClick={toggle}
                className="group flex min-w-0 grow items-center gap-3 rounded-card py-2 pl-3.5 text-left"
              >
                <ChevronDown className="size-4 shrink-0 text-muted transition-transform group-aria-expanded:rotate-180" />
                <span className="min-w-0">
                  <span className="flex items-center gap-2">
                    <span className="truncate font-mono text-sm text-fg">{version.version_number}</span>
                    {showLatestBadge && index === 0 && <Badge>{t('addContent.latest')}</Badge>}
                  </span>
                  <span className="block truncate text-2xs text-muted">{describe(version)}</span>
                </span>
              </button>
              {id === installedVersion ? (
                <span className="flex shrink-0 items-center gap-1.5 px-2 text-xs font-medium text-patina-400">
                  <Check className="size-4" />
                  {t('versionList.installed')}
                </span>
              ) : (
                <Button
                  size="sm"
                  busy={installing}
                  disabled={busy !== null || picked !== null || locked === true}
                  onClick={() => {
                    setPicked(id)
                    onPick(id)
                  }}
                >
                  {installing ? t('versionList.installing') : (actionLabel ?? t('mods.install'))}
                </Button>
              )}
            </div>
            <Collapsible open={open === id}>
              <div className="border-t border-edge px-4 py-3">
                <VersionChangelog {...project} versionId={id} wanted={open === id} />
              </div>
            </Collapsible>
          </li>
        )
      })}
    </ul>
  )
}

const describe = (version: ContentVersion) =>
  [gameVersionsOf(version), loadersOf(version)].filter(list => list.length > 0).map(list => list.join(', ')).join(' · ')

interface ChangelogProps extends Project {
  versionId: string
  wanted: boolean
}

/** Asks for the text the first time it is wanted. */
export function VersionChangelog({ instanceId, projectId, versionId, source, wanted }: ChangelogProps) {
  const t = useTranslate()
  const [asked, setAsked] = useState(wanted)
  if (wanted && !asked) setAsked(true)
  const changelog = useNative(asked ? `changelog:${source}:${projectId}:${versionId}` : null, () =>
    call('content_changelog', { instanceId, projectId, versionId, source }),
  )
  if (changelog.value !== undefined) return <MarkdownText page={sourceUrl(source, projectId)}>{changelog.value}</MarkdownText>
  return (
    <p className="flex items-center gap-2 text-xs text-muted">
      {!changelog.error && <Spinner className="size-3.5" />}
      {t(changelog.error ? 'browse.changelogFailed' : 'browse.loadingChangelog')}
    </p>
  )
}
