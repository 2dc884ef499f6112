import { useEffect, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts, type GitHost } from '../../native/links'
import type { Instance, PublishProgress, PublishResult } from '../../native/records'
import { call, on } from '../../native/transport'
import { PackChoice } from '../../parts/pack-selection/packChoice'
import { reloadExportConfigs, tellLeftOut } from '../../state/exports'
import { flushInstance, refreshInstances } from '../../state/instances'
import { checkPendingChanges, isTokenRefused, usePendingChanges, useShareLink } from '../../state/shares'
import { pushToast } from '../../state/toasts'
import { clearError, showError } from '../../state/ui'

/** To what the player has said yes. */
export interface Agreement {
  confirmEmbedded: boolean
  replaceKey?: boolean
  replaceNewer?: boolean
  /** The files that they saw ticked when they began. */
  shown?: string[]
}

/** What the player has to agree to before anything is published, beside what was asked before. */
export interface PublishQuestion {
  answer: PublishResult
  agreed: Agreement
}

/** Publishes an instance, and keeps an eye on what its friends do not have yet. */
export function useSharing(instance: Instance, provider: GitHost, onTokenRefused: () => void) {
  const { id: instanceId, share } = instance
  const t = useTranslate()
  const [choice] = useState(
    () =>
      new PackChoice(instanceId, {
        change: changes => call('change_shared_setup', { instanceId, changes }),
        asks: true,
        onSettled() {
          checkPendingChanges(instanceId)
          void reloadExportConfigs(instanceId)
        },
      }),
  )
  useEffect(() => choice.open(), [choice])
  const pending = usePendingChanges(instance)
  const link = useShareLink(instance)
  const [publishing, setPublishing] = useState(false)
  const [progress, setProgress] = useState<PublishProgress | null>(null)
  const [question, setQuestion] = useState<PublishQuestion | null>(null)
  useEffect(() => on('publish://progress', setProgress), [])

  const publish = async (wanted: Agreement) => {
    const agreed = { shown: choice.ticked(), ...wanted }
    setQuestion(null)
    setProgress(null)
    setPublishing(true)
    clearError()
    try {
      await flushInstance(instanceId)
      const answer = await choice.hold(async () => {
        await choice.settled()
        return call('publish_pack', { instanceId, configId: '', provider, ...agreed })
      })
      if (answer.needs_confirm) setQuestion({ answer, agreed })
      else if (answer.cancelled) pushToast(t('share.publishCancelled'))
      else if (answer.unconfirmed) pushToast(t('share.publishUnconfirmed', { provider: gitHosts[provider].label }), 'error')
      else {
        pushToast(t('share.publishedToast'), 'success')
        tellLeftOut(t, answer.left_out)
      }
    } catch (error) {
      if (isTokenRefused(error)) onTokenRefused()
      showError(isTokenRefused(error) ? t('share.keyExpired', { provider: gitHosts[provider].label }) : error)
    }
    // A publish that failed half-way has its repository, and its setup.
    await Promise.all([refreshInstances().catch(() => {}), reloadExportConfigs(instanceId)])
    checkPendingChanges(instanceId)
    setPublishing(false)
  }
  return {
    choice,
    link,
    pending: share !== null && (pending.value ?? false),
    reloadState: () => Promise.all([link.reload(), pending.reload()]),
    publishing,
    progress,
    publish,
    question,
    decline: () => setQuestion(null),
    cancel() {
      call('cancel_op', { instanceId: `publish:${instanceId}` }).catch(() => {})
    },
  }
}

export type Sharing = ReturnType<typeof useSharing>
