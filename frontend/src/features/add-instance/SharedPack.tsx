import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { PackwizShare } from '../../native/records'
import { ProjectIcon } from '../../parts/browse/ProjectCard'
import { JvmArgsText } from '../../parts/JvmArgsText'
import { Button } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { CopyButton } from '../../ui/CopyButton'
import { pictureSource } from '../../ui/images'
import { Landscape } from '../../ui/Landscape'
import type { PackRequest } from './flow'
import { InstallButton } from './InstallButton'

interface Props {
  share: PackwizShare
  busy: boolean
  onInstall: (request: PackRequest) => void
  onCancel: () => void
}

/** What a shared pack is called when its sharer gave it no name. */
export function nameOf({ name, pack_url }: Pick<PackwizShare, 'name' | 'pack_url'>) {
  if (name?.trim()) return name.trim()
  return URL.canParse(pack_url) ? new URL(pack_url).host || pack_url : pack_url
}

export const requestOf = (share: PackwizShare): PackRequest => ({
  kind: 'packwiz',
  url: share.pack_url,
  name: share.name ?? '',
  unsup: share.unsup,
  publicKey: share.signing_key,
  meta: {
    icon: share.icon,
    banner: share.banner,
    description: share.description,
    newsUrl: share.news_url,
    playercountUrl: share.playercount_url,
    minMemoryMb: share.min_memory_mb,
    maxMemoryMb: share.max_memory_mb,
    jvmArgs: share.jvm_args,
    sharedBy: share.shared_by,
  },
})

const memoryOf = ({ min_memory_mb: min, max_memory_mb: max }: PackwizShare) =>
  min || max ? `${[min, max].filter(Boolean).join('–')} MB` : null

/** Shows who shared what before anything of it is fetched. */
export function SharedPack({ share, busy, onInstall, onCancel }: Props) {
  const t = useTranslate()
  const [broken, setBroken] = useState(false)
  const memory = memoryOf(share)
  return (
    <div className="flex h-full flex-col">
      <div className="menu-scroll min-h-0 grow overflow-y-auto">
        <div className="h-44 bg-ink-950">
          {share.banner && !broken ? (
            <img src={pictureSource(share.banner)} alt="" onError={() => setBroken(true)} className="size-full object-cover" />
          ) : (
            <Landscape seed={share.pack_url} className="size-full" />
          )}
        </div>
        <div className="flex flex-col gap-4 px-6 pb-6">
          <div className="flex items-end gap-4">
            <span className="relative -mt-8">
              <ProjectIcon url={share.icon} size={88} />
            </span>
            <div className="min-w-0">
              <h3 className="truncate text-xl font-semibold text-fg">{nameOf(share) || t('addInstance.modpackFallback')}</h3>
              <p className="text-xs text-muted">
                {share.shared_by ? t('addInstance.share.sharedBy', { user: share.shared_by }) : t('addInstance.share.subtitle')}
              </p>
            </div>
          </div>
          <div className="flex flex-wrap gap-1.5">
            <Badge>{t('addInstance.share.badge')}</Badge>
            <Badge>packwiz</Badge>
            {share.unsup && <Badge>{t('addInstance.share.unsup')}</Badge>}
            {memory && <Badge>{memory}</Badge>}
          </div>
          {share.jvm_args && share.jvm_args.length > 0 && (
            <div>
              <p className="mb-1 text-xs font-medium text-soft">{t('addInstance.share.jvmArgs')}</p>
              <JvmArgsText jvmArgs={share.jvm_args} />
            </div>
          )}
          {share.description && <p className="selectable text-soft whitespace-pre-line">{share.description}</p>}
          <div className="flex items-center gap-2 rounded-control bg-ink-950 py-1 pr-1 pl-3">
            <span className="selectable mr-auto truncate font-mono text-2xs text-muted">{share.pack_url}</span>
            <CopyButton size="sm" text={() => share.pack_url} />
          </div>
        </div>
      </div>
      <footer className="flex shrink-0 justify-end gap-2 border-t border-edge px-5 py-3.5">
        <Button onClick={onCancel}>{t('common.cancel')}</Button>
        <InstallButton busy={busy} onClick={() => onInstall(requestOf(share))} />
      </footer>
    </div>
  )
}
