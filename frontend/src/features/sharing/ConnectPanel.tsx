import { ExternalLink, Link2 } from 'lucide-react'
import { useState, type FormEvent, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts, type GitHost } from '../../native/links'
import { call } from '../../native/transport'
import { GitTokenField } from '../../parts/GitTokenField'
import { openExternal } from '../../state/openExternal'
import { isTokenRefused } from '../../state/shares'
import { pushToast } from '../../state/toasts'
import { clearError, showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { ToggleRow } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'

interface HostProps {
  provider: GitHost
  /** Missing where the host is settled. */
  onProvider: ((provider: GitHost) => void) | undefined
}

const options = (Object.keys(gitHosts) as GitHost[]).map(id => ({ id, label: gitHosts[id].label }))

export const HostChoice = ({ provider, onProvider }: HostProps) =>
  onProvider && <SegmentedControl value={provider} onChange={onProvider} options={options} />

/** Asks for the token with which packs are published: where to get one, then where to put it. */
export function ConnectPanel({ provider, onProvider, onConnected }: HostProps & { onConnected: () => Promise<void> }) {
  const t = useTranslate()
  const [token, setToken] = useState('')
  const [remember, setRemember] = useState(true)
  const [busy, setBusy] = useState(false)
  const { label, tokenPage } = gitHosts[provider]
  const connect = async (event: FormEvent) => {
    event.preventDefault()
    if (token.trim() === '' || busy) return
    setBusy(true)
    clearError()
    try {
      const login = await call('forge_connect', { provider, token: token.trim(), remember })
      pushToast(t('share.connectedToast', { login }), 'success')
      setToken('')
      await onConnected()
    } catch (error) {
      showError(isTokenRefused(error) ? t('share.tokenRefused', { provider: label }) : error)
    }
    setBusy(false)
  }
  return (
    <form onSubmit={event => void connect(event)} className="swap-in m-auto flex w-full max-w-md flex-col gap-5 p-6">
      <header className="flex flex-col items-center gap-2 text-center">
        <h3 className="text-xl font-semibold text-fg">{t('share.connectTitle', { provider: label })}</h3>
        <p className="text-balance text-soft">{t('share.connectBody')}</p>
        <span className="mt-1">
          <HostChoice {...{ provider, onProvider }} />
        </span>
      </header>
      <Step number={1} title={t('share.stepToken')}>
        <Button icon={<ExternalLink />} onClick={() => openExternal(tokenPage)} className="self-start">
          {t('share.createTokenFor', { provider: label })}
        </Button>
        <p className="text-2xs text-muted">{t(`share.providerHint.${provider}`)}</p>
      </Step>
      <Step number={2} title={t('share.stepPaste')}>
        <GitTokenField {...{ provider, token }} label={t('share.tokenLabel', { provider: label })} onChange={setToken}>
          <Button variant="primary" submit icon={<Link2 />} disabled={token.trim() === ''} busy={busy}>
            {t('share.connect')}
          </Button>
        </GitTokenField>
        <ToggleRow label={t('share.rememberKey')} description={t('share.rememberKeyHint')} checked={remember} onChange={setRemember} />
      </Step>
      <p className="text-2xs text-muted">{t('share.keySecurityNote', { provider: label })}</p>
    </form>
  )
}

const Step = ({ number, title, children }: { number: number; title: string; children: ReactNode }) => (
  <section className="flex gap-3 rounded-card border border-edge p-4">
    <span className="grid size-6 shrink-0 place-items-center rounded-full bg-ambrel-500/15 text-xs font-semibold text-accent">{number}</span>
    <div className="flex min-w-0 grow flex-col gap-2.5">
      <h4 className="font-medium text-fg">{title}</h4>
      {children}
    </div>
  </section>
)
