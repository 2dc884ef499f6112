import { ListChecks } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts, type GitHost } from '../../native/links'
import type { Instance } from '../../native/records'
import { packAmount } from '../../parts/pack-selection/packAmount'
import { PackSelectionEditor } from '../../parts/pack-selection/PackSelectionEditor'
import { forgetGitToken } from '../../state/shares'
import { showError } from '../../state/ui'
import { BackButton, Button } from '../../ui/Button'
import { InstanceIcon } from '../../ui/instancePictures'
import { HostChoice } from './ConnectPanel'
import { PublishButton } from './PublishButton'
import { RelinkDialog } from './RelinkDialog'
import type { Sharing } from './useSharing'

interface Props {
  instance: Instance
  sharing: Sharing
  provider: GitHost
  onProvider: ((provider: GitHost) => void) | undefined
  onRelinked: () => void
}

/** Before the first publishing: one button. What it shares can be chosen, and mostly need not. */
export function Ready({ instance, sharing, provider, onProvider, onRelinked }: Props) {
  const t = useTranslate()
  const [choosing, setChoosing] = useState(false)
  const [relinking, setRelinking] = useState(false)
  const { choice, publishing } = sharing
  const { content, draft } = choice.useShown()
  const share = (
    <PublishButton {...{ sharing, provider }} size={choosing ? 'md' : 'lg'}>
      {t('share.shareNow')}
    </PublishButton>
  )
  if (choosing)
    return (
      <div className="swap-in flex min-w-0 flex-1 flex-col gap-3 p-5">
        <header className="flex items-center gap-3">
          <BackButton onClick={() => setChoosing(false)} title={t('common.back')} disabled={publishing} />
          <h3 className="mr-auto text-lg font-semibold text-fg">{t('share.whatToShare')}</h3>
          <div className={publishing ? 'w-72' : ''}>{share}</div>
        </header>
        <div inert={publishing} className={`min-h-0 flex-1 ${publishing ? 'opacity-60' : ''}`}>
          <PackSelectionEditor rich instanceId={instance.id} choice={choice} />
        </div>
      </div>
    )
  return (
    <div className="swap-in m-auto flex w-full max-w-md flex-col items-center gap-4 p-6 text-center">
      <InstanceIcon value={instance.icon} size={72} seed={instance.id} />
      <h3 className="text-2xl font-semibold text-balance text-fg">{t('share.readyTitle', { name: instance.name })}</h3>
      <p className="text-balance text-soft">{t('share.readyBody')}</p>
      <div className="mt-2 flex w-full flex-col items-center">{share}</div>
      <div inert={publishing} className={`flex flex-col items-center gap-4 ${publishing ? 'opacity-40' : ''}`}>
        <Button variant="quiet" icon={<ListChecks />} onClick={() => setChoosing(true)}>
          {content && draft ? `${packAmount(t, content, draft)}. ${t('instanceSettings.export.modal.choose')}` : t('share.whatToShare')}
        </Button>
        <div className="mt-2 flex items-center gap-3 text-xs text-muted">
          {t('share.publishTo')}
          <HostChoice {...{ provider, onProvider }} />
        </div>
        <p className="flex gap-4 text-xs">
          <button type="button" title={t('share.relinkHint')} onClick={() => setRelinking(true)} className="text-muted hover:text-fg hover:underline">
            {t('share.relink')}
          </button>
          <button type="button" onClick={() => void forgetGitToken(provider).catch(showError)} className="text-muted hover:text-fg hover:underline">
            {t('share.changeAccount')}
          </button>
        </p>
      </div>
      {relinking && (
        <RelinkDialog
          instanceId={instance.id}
          example={gitHosts[provider].exampleRepo}
          provider={gitHosts[provider].label}
          onRelinked={() => {
            choice.reload() // the repository's own choice takes its place
            onRelinked()
          }}
          onClose={() => setRelinking(false)}
        />
      )}
    </div>
  )
}
