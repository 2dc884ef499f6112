import { GitBranch } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts, type GitHost } from '../../native/links'
import { call } from '../../native/transport'
import { GitTokenField } from '../../parts/GitTokenField'
import { openExternal } from '../../state/openExternal'
import { isTokenRefused, useGitAccount } from '../../state/shares'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'

/** The token with which packs are shared on a host. */
export function GitHostCard({ provider }: { provider: GitHost }) {
  const t = useTranslate()
  const account = useGitAccount(provider)
  const [token, setToken] = useState('')
  const [saving, setSaving] = useState(false)
  const { label, tokenPage } = gitHosts[provider]
  const { connected = false, remembered = false } = account.value ?? {}
  const change = async (act: () => Promise<string>) => {
    try {
      pushToast(await act(), 'success')
    } catch (error) {
      showError(isTokenRefused(error) ? t('share.tokenRefused', { provider: label }) : error)
    }
    await account.reload()
  }
  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (token.trim() === '' || saving) return
    setSaving(true)
    await change(async () => {
      const login = await call('forge_connect', { provider, token: token.trim(), remember: true })
      setToken('')
      return t('settings.git.connectedToast', { provider: label, login })
    })
    setSaving(false)
  }
  const disconnect = () =>
    change(async () => {
      await call('forge_disconnect', { provider })
      return t('settings.git.removedToast', { provider: label })
    })
  const name = t(connected ? 'settings.git.replace' : 'share.tokenLabel', { provider: label })
  return (
    <SectionCard title={label} icon={<GitBranch />}>
      {connected && (
        <div className="flex items-center gap-3">
          <span className="size-2 shrink-0 rounded-full bg-patina-400" />
          <p className="mr-auto text-fg">{t(remembered ? 'settings.git.saved' : 'settings.git.session')}</p>
          <Button onClick={disconnect}>{t('settings.git.disconnect')}</Button>
        </div>
      )}
      <form onSubmit={event => void save(event)}>
        <FormField label={name} hint={t(`share.providerHint.${provider}`)}>
          <GitTokenField {...{ provider, token }} label={name} onChange={setToken}>
            <Button submit disabled={token.trim() === ''} busy={saving}>
              {t('settings.git.save')}
            </Button>
          </GitTokenField>
        </FormField>
      </form>
      <button type="button" onClick={() => openExternal(tokenPage)} className="self-start text-xs text-accent hover:underline">
        {t('settings.git.getToken', { provider: label })}
      </button>
    </SectionCard>
  )
}
