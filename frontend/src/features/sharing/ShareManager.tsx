import { Share2 } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { GitHost } from '../../native/links'
import type { Instance } from '../../native/records'
import { ask } from '../../parts/ask'
import { useGitAccount } from '../../state/shares'
import { Spinner } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { ConnectPanel } from './ConnectPanel'
import { discardSettings, hasUnsavedSettings } from './packSettings'
import { Published } from './Published'
import { PublishQuestion } from './PublishQuestion'
import { Ready } from './Ready'
import { useSharing } from './useSharing'

interface Props {
  instance: Instance
  /** The game runs, or its files are being changed. */
  inUse: boolean
  /** Brings the instance back to what is published. */
  onSync: () => void
  onClose: () => void
}

/** Gives friends a link to an instance, and updates of it. */
export function ShareManager({ instance, inUse, onSync, onClose }: Props) {
  const t = useTranslate()
  const { share } = instance
  const [wanted, setProvider] = useState<GitHost>('github')
  const provider = share?.provider ?? wanted
  const account = useGitAccount(provider, true)
  const [refused, setRefused] = useState(false)
  const [relinked, setRelinked] = useState(false)
  const sharing = useSharing(instance, provider, () => setRefused(true))
  const connected = account.value?.connected ?? (account.error === undefined ? undefined : false)
  const refresh = useEffectEvent(() => sharing.reloadState())
  const wasInUse = useRef(inUse)
  useEffect(() => {
    if (wasInUse.current && !inUse) void refresh()
    wasInUse.current = inUse
  }, [inUse])
  const askToDiscard = () =>
    ask({
      danger: true,
      title: t('share.discardTitle'),
      text: t('share.discardBody'),
      confirm: t('instanceSettings.export.modal.cancelDiscard'),
      cancel: t('instanceSettings.export.modal.cancelKeep'),
    })
  const hosts = { provider, onProvider: share ? undefined : setProvider }
  return (
    <Dialog
      title={t('share.title')}
      icon={<Share2 />}
      width={920}
      height="min(86vh, 660px)"
      className="flex"
      onClose={onClose}
      onDismiss={async close => {
        if (sharing.publishing || (hasUnsavedSettings(instance) && !(await askToDiscard()))) return
        discardSettings(instance)
        close()
      }}
    >
      {connected === undefined ? (
        <div className="grid flex-1 place-items-center text-muted">
          <Spinner className="size-6" />
        </div>
      ) : !connected || refused ? (
        <ConnectPanel
          {...hosts}
          onConnected={async () => {
            await account.reload()
            setRefused(false)
          }}
        />
      ) : share ? (
        <Published {...{ instance, share, sharing, inUse, onSync }} offersSync={relinked} />
      ) : (
        <Ready {...{ instance, sharing, ...hosts }} onRelinked={() => setRelinked(true)} />
      )}
      {sharing.question && <PublishQuestion question={sharing.question} onAgree={agreed => void sharing.publish(agreed)} onClose={sharing.decline} />}
    </Dialog>
  )
}
