import { Download } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Button } from '../../ui/Button'

interface Props {
  /** Another modpack is being installed. */
  busy: boolean
  onClick: () => void
}

/** Installs the one pack that a dialog shows. */
export function InstallButton({ busy, onClick }: Props) {
  const t = useTranslate()
  return (
    <Button
      variant="primary"
      icon={<Download />}
      title={busy ? t('page.error.installing') : undefined}
      disabled={busy}
      onClick={onClick}
    >
      {t('addInstance.share.install')}
    </Button>
  )
}
