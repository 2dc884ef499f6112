import { useState, type FormEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { ask } from '../../parts/ask'
import { JvmArgsText } from '../../parts/JvmArgsText'
import { findInstance, flushInstance, patchInstance, refreshInstances } from '../../state/instances'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'

interface Props {
  instanceId: string
  provider: string
  example: string
  /** Before the instance shows as shared. */
  onRelinked: () => void
  onClose: () => void
}

/** Takes up a repository again that was shared before, from here or from elsewhere. */
export function RelinkDialog({ instanceId, provider, example, onRelinked, onClose }: Props) {
  const t = useTranslate()
  const [url, setUrl] = useState('')
  const [busy, setBusy] = useState(false)
  /** Java arguments can run any program: the instance gets those of the pack only when the player has seen them. */
  const mayTake = async (jvmArgs: string[]) =>
    jvmArgs.length > 0 &&
    findInstance(instanceId)?.extra_jvm_args.length === 0 &&
    ask({
      title: t('addInstance.jvmArgs.title'),
      text: (
        <>
          <span className="mb-3 block">{t('addInstance.jvmArgs.body')}</span>
          <JvmArgsText jvmArgs={jvmArgs} />
        </>
      ),
      confirm: t('addInstance.jvmArgs.take'),
      cancel: t('addInstance.jvmArgs.leave'),
    })
  const relink = async (event: FormEvent) => {
    event.preventDefault()
    if (url.trim() === '' || busy) return
    setBusy(true)
    try {
      await flushInstance(instanceId)
      const { params } = await call('relink_share', { instanceId, repoUrl: url.trim() })
      const takesArgs = await mayTake(params.jvm_args)
      onRelinked()
      pushToast(t('share.relinkedToast'), 'success')
      await refreshInstances()
      if (takesArgs) await patchInstance(instanceId, { extra_jvm_args: params.jvm_args })
    } catch (error) {
      showError(error)
      setBusy(false)
    }
  }
  return (
    <Dialog title={t('share.relinkTitle')} onClose={onClose} onDismiss={close => busy || close()}>
      <form onSubmit={event => void relink(event)} className="flex flex-col gap-4">
        <p className="text-soft">{t('share.relinkBody', { provider })}</p>
        <FormField label={t('share.repoUrl')}>
          <input
            autoFocus
            value={url}
            spellCheck={false}
            placeholder={example}
            aria-label={t('share.repoUrl')}
            onChange={event => setUrl(event.target.value)}
            className="field w-full"
          />
        </FormField>
        <Button variant="primary" submit disabled={url.trim() === ''} busy={busy} className="self-end">
          {t('share.relink')}
        </Button>
      </form>
    </Dialog>
  )
}
