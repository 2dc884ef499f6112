import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Failure } from '../../native/errors'
import type { SearchHit } from '../../native/records'
import { sayError } from '../../state/say'
import { BackButton, IconButton } from '../../ui/Button'
import { useLayer } from '../../ui/layers'
import { Warning } from '../../ui/Warning'
import { ProjectIcon, SourceBadge } from './ProjectCard'

interface Props {
  hit: SearchHit
  /** Back to the list; Escape does it too. Missing when there is none. */
  onBack?: (() => void) | undefined
  subtitle: ReactNode
  onOpenPage?: (() => void) | undefined
  /** What the link to the project's page says. */
  pageTitle?: string
  /** Buttons at the end of the header. */
  actions: ReactNode
  error?: Failure | undefined
  children: ReactNode
}

/** The page of one project. Its header stays; what is below scrolls. */
export function ProjectDetailFrame(props: Props) {
  const { hit, onBack, subtitle, onOpenPage, pageTitle, actions, error, children } = props
  const t = useTranslate()
  useLayer(onBack !== undefined, () => onBack?.())
  return (
    <div className="flex h-full flex-col">
      <header className="flex shrink-0 items-center gap-4 border-b border-edge px-5 py-4">
        {onBack && <BackButton onClick={onBack} title={t('common.back')} />}
        <ProjectIcon url={hit.icon_url} size={64} />
        <div className="mr-auto min-w-0">
          <div className="flex items-center gap-2">
            <h3 className="truncate text-xl font-semibold text-fg">{hit.title}</h3>
            <SourceBadge source={hit.source} />
            {onOpenPage && (
              <IconButton icon={<ExternalLink />} title={pageTitle ?? t('browse.openPage')} onClick={onOpenPage} size="sm" />
            )}
          </div>
          <div className="truncate text-xs text-muted">{subtitle}</div>
        </div>
        <div className="flex shrink-0 items-center gap-2">{actions}</div>
      </header>
      {error && (
        <div className="shrink-0 px-5 pt-4">
          <Warning>
            <span className="selectable wrap-anywhere">{sayError(error)}</span>
          </Warning>
        </div>
      )}
      <div data-scrolls className="min-h-0 grow overflow-y-auto px-5 py-5 [scrollbar-gutter:stable]">
        {children}
      </div>
    </div>
  )
}
