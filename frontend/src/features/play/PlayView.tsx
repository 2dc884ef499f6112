import { Clock, Gamepad2, Globe, History, Layers, Package, Share2, Tag, User, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { TextKey } from '../../i18n/translate'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, QuickPlay } from '../../native/records'
import { call } from '../../native/transport'
import { usePackVersion } from '../../parts/pack-source/usePackVersion'
import { pinnedQuickSettings } from '../../parts/quick-settings/registry'
import { loaderLabel } from '../../parts/version-picker/loaders'
import { useNative } from '../../state/useNative'
import { accentStyle } from '../../theme/accent'
import { useCachedImage } from '../../ui/images'
import { InstanceIcon } from '../../ui/instancePictures'
import { Backdrop } from './Backdrop'
import { ColumnEdge, useColumnWidth } from './columnWidth'
import { LaunchBlock } from './LaunchBlock'
import { PackNotice } from './PackNotice'
import { playTime } from './playTime'
import type { PlayViewProps } from './props'
import { SharedChip, ShareNotice } from './sharing'
import { SideColumn } from './SideColumn'

export function PlayView(props: PlayViewProps) {
  const { instance, settings } = props
  const color = settings.instance_folders.find(folder => folder.id === instance.folder_id)?.color
  const logo = useCachedImage(instance.logo)
  const [width, setWidth] = useColumnWidth(pinnedQuickSettings(instance).length > 0 ? 300 : 248)
  return (
    <section className={`relative flex h-full flex-col ${color ? 'own-accent' : ''}`} style={color ? accentStyle(color) : {}}>
      <div className="relative min-h-0 flex-1">
        <Backdrop instance={instance} />
        {logo && (
          <div className="absolute inset-0 grid place-items-center p-10" style={{ right: width }}>
            <img {...logo} className="max-h-full max-w-full object-contain drop-shadow-xl" />
          </div>
        )}
      </div>
      <div className="relative flex flex-col gap-5 p-7 pt-0" style={{ paddingRight: width + 28 }}>
        <header className="relative flex items-center gap-4">
          <InstanceIcon value={instance.icon} seed={instance.id} size={64} />
          <h1 className="line-clamp-2 min-w-0 wrap-anywhere text-3xl font-bold tracking-tight text-fg xl:text-4xl">{instance.name}</h1>
        </header>
        <Facts {...props} />
        <ShareNotice {...props} />
        <PackNotice {...props} />
        <LaunchBlock {...props} />
      </div>
      <div className="absolute inset-y-0 right-0 flex" style={{ width }}>
        <ColumnEdge width={width} onResize={setWidth} />
        <SideColumn {...props} />
      </div>
    </section>
  )
}

const packKinds: Record<Instance['pack']['kind'], TextKey> = {
  none: 'play.customInstance',
  packwiz: 'play.packwizModpack',
  modrinth: 'play.modrinthModpack',
  curseforge: 'play.curseforgeModpack',
}

function Facts(props: PlayViewProps) {
  const { instance, settings, overrideAccount, packStatus } = props
  const t = useTranslate()
  const { loader, minecraft_version, account_override, auto_join, last_played, playtime_seconds } = instance
  const version = usePackVersion(instance, packStatus)
  const time = playTime(playtime_seconds, settings.playtime_in_hours)
  const date = last_played && new Date(last_played).toLocaleDateString(undefined, { dateStyle: 'medium' })
  return (
    <ul className="flex flex-wrap gap-1.5">
      <Fact icon={Package}>{t(instance.featured ? 'play.featuredPack' : packKinds[instance.pack.kind])}</Fact>
      <Fact icon={Layers}>
        {loaderLabel(loader)} {minecraft_version}
      </Fact>
      {account_override && <Fact icon={User}>{overrideAccount ?? t('play.accountMissing')}</Fact>}
      {auto_join && <AutoJoin instanceId={instance.id} target={auto_join} />}
      {settings.show_playtime && (
        <Fact icon={Clock}>{last_played || playtime_seconds ? t('play.played', { time: time ?? t('play.underMinute') }) : t('play.neverPlayed')}</Fact>
      )}
      {version && <Fact icon={Tag}>{/^\d/.test(version) ? t('play.packChip', { version }) : version}</Fact>}
      {date && <Fact icon={History}>{t('play.lastPlayedChip', { date })}</Fact>}
      <SharedChip {...props} />
      {instance.shared_by && <Fact icon={Share2}>{t('share.sharedByChip', { user: instance.shared_by })}</Fact>}
    </ul>
  )
}

const Fact = ({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <li className="flex h-7 max-w-full items-center gap-1.5 rounded-full border border-edge bg-ink-950/60 px-3 text-xs text-soft">
    <Icon className="size-3.5 shrink-0 text-accent" />
    <span className="truncate">{children}</span>
  </li>
)

/** Where the game goes at once; by its name, when that is known. */
function AutoJoin({ instanceId, target }: { instanceId: string; target: QuickPlay }) {
  const t = useTranslate()
  const isWorld = target.kind === 'world'
  const worlds = useNative(isWorld ? `worlds:${instanceId}` : null, () => call('list_worlds', { instanceId }))
  const servers = useNative(isWorld ? null : `servers:${instanceId}`, () => call('list_servers', { instanceId }))
  if (isWorld) {
    const world = worlds.value?.find(one => one.folder === target.folder)
    return <Fact icon={Globe}>{t('play.autoJoinWorld', { name: world?.name ?? target.folder })}</Fact>
  }
  const server = servers.value?.find(one => one.ip === target.ip)
  return <Fact icon={Gamepad2}>{t('play.autoJoinServer', { name: server?.name || target.ip })}</Fact>
}
