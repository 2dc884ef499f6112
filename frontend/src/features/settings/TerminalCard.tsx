import { SquareTerminal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { InfoRow, SectionCard } from '../../ui/layout'

/** The launcher's commands as a program for the terminal. */
export function TerminalCard() {
  const t = useTranslate()
  const { value: status, reload } = useNative('cli-status', () => call('cli_status'))
  const change = async (make: () => Promise<string>) => {
    try {
      pushToast(await make(), 'success')
    } catch (error) {
      showError(error)
    }
    await reload()
  }
  return (
    <SectionCard title={t('settings.cli.title')} icon={<SquareTerminal />}>
      <p className="text-xs text-muted">{t('settings.cli.text')}</p>
      <InfoRow
        label={t('settings.cli.status')}
        value={status ? (status.path ?? t('settings.cli.notInstalled')) : '…'}
      />
      {status?.installed ? (
        <Button variant="danger" className="self-start" onClick={() => change(async () => (await call('uninstall_cli'), t('settings.cli.removed')))}>
          {t('settings.cli.remove')}
        </Button>
      ) : (
        <Button className="self-start" disabled={!status} onClick={() => change(() => call('install_cli'))}>
          {t('settings.cli.install')}
        </Button>
      )}
    </SectionCard>
  )
}
