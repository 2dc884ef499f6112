import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { gitHosts, type GitHost } from '../../native/links'
import type { Instance, PublishProgress, PublishResult } from '../../native/records'
import { call, on } from '../../native/transport'
import type { Draft } from '../../parts/pack-selection/draft'
import { usePackDraft } from '../../parts/pack-selection/usePackDraft'
import { tellLeftOut, useExportConfigs } from '../../state/exports'
import { flushInstance, refreshInstances } from '../../state/instances'
import { isTokenRefused, usePendingChanges, useShareLink } from '../../state/shares'
import { pushToast } from '../../state/toasts'
import { clearError, showError } from '../../state/ui'

/** What an instance shares: the saved setup that its publishing follows, and the player's changes to it. */
export function useSharedContent(instance: Instance) {
  const { id: instanceId, name, share } = instance
  const configs = useExportConfigs(instanceId)
  const sharedName = `${name} (shared)`
  // Before the first publication it has an id that no setup of somebody else's pack can have.
  const ownId = share?.config_id ?? 'share'
  const own = configs.value?.find(config => config.id === ownId)
  const isKnown = configs.value !== undefined || configs.error !== undefined
  const pack = usePackDraft(instanceId, { stored: isKnown ? (own ?? null) : undefined, unsup: true, asks: true })

  /** Saves what somebody chose, or what the first publication starts from, and answers the setup's id. */
  const save = async () => {
    if (!pack.draft || (!pack.isEdited && (share || own))) return own?.id ?? ''
    const details = { name: sharedName, format: 'packwiz', pack_name: name, author: '', version: '1.0.0', created_at: 0 }
    const config = { id: ownId, ...details, ...(await pack.chosen('packwiz')) }
    const saved = await call('save_export_config', { instanceId, config })
    if (!own) await configs.reload()
    return saved.id
  }
  return { pack, save, reload: configs.reload }
}

/** To what the player has said yes. */
export interface Agreement {
  confirmEmbedded: boolean
  replaceKey?: boolean
  replaceNewer?: boolean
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
  const content = useSharedContent(instance)
  const pending = usePendingChanges(instance)
  const link = useShareLink(instance)
  const [publishing, setPublishing] = useState(false)
  const [progress, setProgress] = useState<PublishProgress | null>(null)
  const [question, setQuestion] = useState<PublishQuestion | null>(null)
  useEffect(() => on('publish://progress', setProgress), [])

  const { changed, settled } = useSettling(async () => {
    await content.save().catch(() => {})
    await pending.reload()
  })

  const publish = async (agreed: Agreement) => {
    settled()
    setQuestion(null)
    setProgress(null)
    setPublishing(true)
    clearError()
    try {
      await flushInstance(instanceId)
      const configId = await content.save()
      const answer = await call('publish_pack', { instanceId, configId, provider, ...agreed })
      if (answer.needs_confirm) setQuestion({ answer, agreed })
      else if (answer.cancelled) pushToast(t('share.publishCancelled'))
      else {
        pushToast(t('share.publishedToast'), 'success')
        tellLeftOut(t, answer.left_out)
      }
    } catch (error) {
      if (isTokenRefused(error)) onTokenRefused()
      showError(isTokenRefused(error) ? t('share.keyExpired', { provider: gitHosts[provider].label }) : error)
    }
    await refreshInstances().catch(() => {}) // a publish that failed half-way has its repository
    setPublishing(false)
  }
  return {
    ...content,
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
    edit(draft: Draft) {
      content.pack.edit(draft)
      if (share && !share.incomplete) changed()
    },
  }
}

/** Does something once changes have come to rest; at once when the place where they are made closes. */
function useSettling(act: () => Promise<unknown>) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const run = useEffectEvent(() => {
    timer.current = undefined
    void act()
  })
  const [changes, setChanges] = useState(0)
  useEffect(() => {
    if (changes === 0) return
    timer.current = setTimeout(() => run(), 500)
    return () => clearTimeout(timer.current)
  }, [changes])
  useEffect(() => () => void (timer.current !== undefined && run()), [])
  const settled = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = undefined
  }, [])
  return { changed: useCallback(() => setChanges(count => count + 1), []), settled }
}

export type Sharing = ReturnType<typeof useSharing>
