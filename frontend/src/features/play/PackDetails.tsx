import { ExternalLink, PackageOpen } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { modpackUrl } from '../../native/links'
import { usePackVersion } from '../../parts/pack-source/usePackVersion'
import { useInstalledMods } from '../../state/installedMods'
import { openExternal } from '../../state/openExternal'
import { Button } from '../../ui/Button'
import { InfoRow } from '../../ui/layout'
import type { PlayViewProps } from './props'

export function PackDetails({ instance, packStatus, busy }: Pick<PlayViewProps, 'instance' | 'packStatus' | 'busy'>) {
  const t = useTranslate()
  const { id, pack } = instance
  const version = usePackVersion(instance, packStatus)
  const mods = useInstalledMods(pack.kind === 'none' || busy ? null : id).value
  if (pack.kind === 'none') return null
  const projectId = pack.kind === 'packwiz' ? null : pack.project_id
  return (
    <section className="flex flex-col gap-2.5 rounded-card border border-edge bg-ink-850/92 p-4 shadow-card">
      <h2 className="flex items-center gap-2 font-semibold text-fg">
        <PackageOpen className="size-4 text-accent" />
        {t('instanceSettings.details.title')}
      </h2>
      <InfoRow label={t('play.mods')} value={mods?.filter(mod => !mod.missing).length ?? '…'} />
      {version && <InfoRow label={t('play.packVersion')} value={version} />}
      {projectId && (
        <Button icon={<ExternalLink />} onClick={() => openExternal(modpackUrl(pack.kind, projectId))}>
          {t('play.viewModpackPage')}
        </Button>
      )}
    </section>
  )
}
