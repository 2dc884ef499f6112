import { daysAgo } from '../../i18n/ago'
import { useLocale, useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { sourceUrl } from '../../native/links'
import type { ContentVersion, ProjectDetail, SearchHit } from '../../native/records'
import { Skeleton } from '../../ui/layout'
import { MarkdownText } from '../../ui/MarkdownText'
import { loadersOf } from '../version-picker/loaders'
import { gameVersionsOf } from './browse'
import { Gallery } from './Gallery'

interface Props {
  hit: SearchHit
  detail?: ProjectDetail | undefined
  /** Its newest version. */
  latest?: ContentVersion | undefined
  loading: boolean
}

/** Pictures and description of a project, and in a narrow column what decides whether it fits; what is known before it has been loaded stands in. */
export function ProjectOverview({ hit, detail, latest, loading }: Props) {
  const pictures = detail?.gallery ?? []
  const first = hit.banner_url ? [{ url: hit.banner_url, title: null }] : []
  return (
    <div className="fade-in mx-auto flex max-w-[1000px] items-start gap-7">
      <div className="min-w-0 flex-1">
        <Gallery pictures={pictures.length > 0 ? pictures : first} />
        {detail ? (
          <MarkdownText page={detail.url ?? sourceUrl(hit.source, hit.project_id)}>{detail.body || detail.description}</MarkdownText>
        ) : (
          <>
            <p className="mb-5 text-base text-soft">{hit.description}</p>
            {loading && (
              <div className="flex flex-col gap-3">
                {[96, 88, 92, 60].map(width => (
                  <div key={width} style={{ width: `${width}%` }}>
                    <Skeleton />
                  </div>
                ))}
              </div>
            )}
          </>
        )}
      </div>
      <Facts hit={hit} latest={latest} />
    </div>
  )
}

function Facts({ hit, latest }: Pick<Props, 'hit' | 'latest'>) {
  const t = useTranslate()
  const locale = useLocale()
  const facts: [TextKey, string | null | undefined][] = [
    ['browse.factVersion', latest?.version_number],
    ['browse.factMinecraft', latest && gameVersionsOf(latest).join(', ')],
    ['browse.factLoader', latest && loadersOf(latest).join(', ')],
    ['browse.factUpdated', hit.date_modified && daysAgo(hit.date_modified, locale)],
  ]
  const known = facts.filter(([, value]) => value)
  if (known.length === 0) return null
  return (
    <dl className="sticky top-0 flex w-40 shrink-0 flex-col gap-3.5">
      {known.map(([label, value]) => (
        <div key={label}>
          <dt className="text-2xs text-muted">{t(label)}</dt>
          <dd className="selectable line-clamp-3 text-sm font-medium wrap-anywhere text-fg">{value}</dd>
        </div>
      ))}
    </dl>
  )
}
