import { Newspaper, RefreshCw, Server } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, LauncherSettings } from '../../native/records'
import { call } from '../../native/transport'
import { useNative, type Loaded } from '../../state/useNative'
import { IconButton } from '../../ui/Button'

interface Props {
  instance: Instance
  settings: LauncherSettings
}

/** What the pack's makers tell of their server, where the player wants to see it. */
export function FeedCards({ instance, settings }: Props) {
  const { id, featured, show_playercount, playercount_url, show_news, news_url } = instance
  if (featured && !settings.show_featured) return null
  return (
    <>
      {show_playercount && playercount_url?.trim() && <ServerCard key={playercount_url} instanceId={id} source={playercount_url.trim()} />}
      {show_news && news_url?.trim() && <NewsCard key={news_url} instanceId={id} source={news_url} />}
    </>
  )
}

/** Asks again and again, as long as somebody can see the answer. */
function usePolled<T>(key: string, seconds: number, ask: () => Promise<T>) {
  const answer = useNative(key, ask)
  const { reload } = answer
  useEffect(() => {
    const timer = setInterval(() => document.hidden || void reload(), seconds * 1000)
    return () => clearInterval(timer)
  }, [reload, seconds])
  return answer
}

function ServerCard({ instanceId, source }: { instanceId: string; source: string }) {
  const t = useTranslate()
  const players = usePolled(`players:${instanceId}:${source}`, 30, () => call('get_playercount', { instanceId }))
  const { main, queue } = players.value ?? {}
  const failed = players.error !== undefined
  const state = main ? t(main.online ? 'servers.online' : 'servers.statusOffline') : failed ? t('serverCard.unavailable') : '…'
  const noCount = main ? 'serverCard.serverOffline' : failed ? 'serverCard.statusUnavailable' : 'serverCard.checkingStatus'
  return (
    <FeedCard icon={<Server />} title={t('serverCard.title')} of={players}>
      <p className="flex items-center gap-2">
        <span className={`size-2 shrink-0 rounded-full ${main?.online ? 'bg-patina-400' : main ? 'bg-danger' : 'bg-ink-600'}`} />
        <span className="text-xs text-soft">{state}</span>
        {!/^https?:/i.test(source) && <span className="selectable ml-auto truncate font-mono text-2xs text-muted">{source}</span>}
      </p>
      {main?.online ? (
        <p className="text-muted tabular-nums">
          <strong className="text-2xl font-semibold text-fg">{main.players_online.toLocaleString()}</strong>
          {t('serverCard.slashOnline', { max: main.players_max.toLocaleString() })}
        </p>
      ) : (
        <p className="text-muted">{t(noCount)}</p>
      )}
      {queue?.online && queue.players_online > 0 && (
        <p className="text-xs text-warn tabular-nums">{t('serverCard.inQueue', { count: queue.players_online })}</p>
      )}
    </FeedCard>
  )
}

function NewsCard({ instanceId, source }: { instanceId: string; source: string }) {
  const t = useTranslate()
  const news = usePolled(`news:${instanceId}:${source}`, 300, () => call('get_news', { instanceId }))
  const { title, body } = news.value ?? {}
  const isWaiting = !news.value && news.error === undefined
  return (
    <FeedCard icon={<Newspaper />} title={t('newsCard.title')} of={news}>
      {title || body ? (
        <>
          {title && (
            <p title={title} className="truncate font-medium text-fg">
              {title}
            </p>
          )}
          {body && <p className="selectable max-h-40 overflow-y-auto text-xs wrap-anywhere whitespace-pre-wrap text-soft">{body}</p>}
        </>
      ) : (
        <p className="text-muted">{t(isWaiting ? 'newsCard.loading' : 'newsCard.unavailable')}</p>
      )}
    </FeedCard>
  )
}

function FeedCard({ icon, title, of, children }: { icon: ReactNode; title: string; of: Loaded<unknown>; children: ReactNode }) {
  const t = useTranslate()
  const [refreshing, setRefreshing] = useState<'asked' | 'answered' | null>(null)
  const spinning = refreshing !== null
  useEffect(() => {
    if (refreshing !== 'answered') return
    const timer = setTimeout(() => setRefreshing(null), 400) // an answer at once would look like none
    return () => clearTimeout(timer)
  }, [refreshing])
  const refresh = async () => {
    if (spinning) return
    setRefreshing('asked')
    await of.reload()
    setRefreshing('answered')
  }
  return (
    <section className="group flex flex-col gap-2 rounded-card border border-edge bg-ink-850/92 p-4 shadow-card">
      <header className="-my-1 flex h-7 items-center gap-2">
        <span className="text-accent [&>svg]:size-4">{icon}</span>
        <h2 className="mr-auto truncate font-semibold text-fg">{title}</h2>
        <IconButton
          icon={<RefreshCw className={spinning ? 'animate-spin' : ''} />}
          title={t('common.refresh')}
          size="sm"
          onClick={() => void refresh()}
          className={`-mr-1.5 transition-opacity focus-visible:opacity-100 ${spinning ? '' : 'opacity-0 group-hover:opacity-100'}`}
        />
      </header>
      {children}
    </section>
  )
}
