import { Share2, TriangleAlert } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { useShareLink } from '../../state/shares'
import { Button } from '../../ui/Button'
import { LinkField } from '../../ui/LinkField'
import type { PlayViewProps } from './props'

/** Whether the player makes this pack, and may share it. */
const isOwn = ({ modpack_locked, featured }: PlayViewProps['instance']) => !modpack_locked && !featured

/** The link for friends, or the way to get one. */
export function ShareCard({ instance, sharePending, onShare }: PlayViewProps) {
  const t = useTranslate()
  const link = useShareLink(instance).value ?? ''
  const { share } = instance
  if (!isOwn(instance)) return null
  return (
    <section className="flex flex-col gap-3 rounded-card border border-edge bg-ink-850/92 p-4 shadow-card">
      <header className="-my-1 flex h-7 items-center gap-2">
        <Share2 className="size-4 text-accent" />
        <h2 className="mr-auto truncate font-semibold text-fg">{t('share.cardTitle')}</h2>
        {sharePending && <span className="truncate text-2xs text-warn">{t('share.cardPending')}</span>}
      </header>
      {!share ? (
        <p className="text-xs text-muted">{t('share.cardEmpty')}</p>
      ) : share.incomplete ? (
        <p className="text-xs text-warn">{t('share.incompleteBanner')}</p>
      ) : (
        <LinkField link={link} label={t('share.shareLinkLabel')} />
      )}
      <Button onClick={onShare}>{t(share ? 'share.cardManage' : 'share.cardShareCta')}</Button>
    </section>
  )
}

/** Among the facts about an instance: that others have it, too. */
export function SharedChip({ instance, sharePending, onShare }: PlayViewProps) {
  const t = useTranslate()
  if (!instance.share || !isOwn(instance)) return null
  return (
    <li>
      <button
        type="button"
        onClick={onShare}
        className="flex h-7 items-center gap-1.5 rounded-full border border-edge bg-ink-950/60 px-3 text-xs text-soft transition-colors hover:border-ambrel-500/60 hover:text-fg"
      >
        <Share2 className="size-3.5 text-accent" />
        {t('share.sharedChip')}
        {sharePending && <span title={t('share.cardPending')} className="size-1.5 rounded-full bg-warn" />}
      </button>
    </li>
  )
}

/** Says that friends have another version than the player. */
export function ShareNotice({ instance, packStatus, sharePending, busy, running, onShare }: PlayViewProps) {
  const t = useTranslate()
  const { share, pack } = instance
  if (!share || busy || running) return null
  const isOutdated = packStatus?.update_available && pack.kind === 'packwiz' && pack.url === share.pack_url // published elsewhere
  if (!sharePending && !isOutdated) return null
  return (
    <p className="relative -mb-1 flex items-center gap-2 text-soft">
      <TriangleAlert className="size-4 shrink-0 text-warn" />
      {t('play.shareDiverged')}
      <Button size="sm" onClick={onShare}>
        {t('play.shareManage')}
      </Button>
    </p>
  )
}
