import { ExternalLink, ScrollText } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { website } from '../../native/links'
import { UpdateCheck } from '../../parts/updates/UpdateCheck'
import { openExternal } from '../../state/openExternal'
import { useUpdates } from '../../state/updates'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { BrandLogo } from '../../ui/layout'

interface Props {
  onShowChangelog: () => void
  onClose: () => void
}

export function AboutView({ onShowChangelog, onClose }: Props) {
  const t = useTranslate()
  const { version, canLook } = useUpdates()
  return (
    <Dialog title={t('sidebar.about')} width={420} onClose={onClose} className="flex flex-col items-center p-7 text-center">
      <BrandLogo size={72} />
      <p className="mt-3 font-brand text-4xl leading-9 font-bold text-fg">Vornick</p>
      <p className="text-muted">
        {t('sidebar.brandSub')}
        {version && <span className="selectable"> v{version}</span>}
      </p>
      {!canLook && <p className="mt-5 max-w-72 text-xs text-balance text-muted">{t('updates.noPlace')}</p>}
      <div className="mt-6 flex flex-wrap justify-center gap-2 empty:hidden">
        {canLook && <UpdateCheck />}
        {canLook && (
          <Button icon={<ScrollText />} onClick={onShowChangelog}>
            {t('changelog.title')}
          </Button>
        )}
        {website && (
          <Button icon={<ExternalLink />} onClick={() => openExternal(website)}>
            {t('about.website')}
          </Button>
        )}
      </div>
    </Dialog>
  )
}
