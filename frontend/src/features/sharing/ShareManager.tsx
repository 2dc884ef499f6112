import { Share2 } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { GitHost } from '../../native/links'
import type { Instance } from '../../native/records'
import { useGitAccount } from '../../state/shares'
import { Spinner } from '../../ui/Button'
import { ConfirmDialog, Dialog } from '../../ui/Dialog'
import { ConnectPanel } from './ConnectPanel'
import { Published } from './Published'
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
  const account = useGitAccount(provider)
  const [refused, setRefused] = useState(false)
  const [relinked, setRelinked] = useState(false)
  const sharing = useSharing(instance, provider, () => setRefused(true))
  const connected = account.value?.connected ?? (account.error === undefined ? undefined : false)
  const refresh = useEffectEvent(() => void Promise.all([sharing.pack.reload(), sharing.reloadState()]))
  const wasInUse = useRef(inUse)
  useEffect(() => {
    if (wasInUse.current && !inUse) refresh()
    wasInUse.current = inUse
  }, [inUse])
  const hosts = { provider, onProvider: share ? undefined : setProvider }
  return (
    <Dialog
      title={t('share.title')}
      icon={<Share2 />}
      width={920}
      height="min(86vh, 660px)"
      className="flex"
      onClose={onClose}
      onDismiss={close => sharing.publishing || close()}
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
        <Ready {...{ instance, sharing, ...hosts }} onRelinked={() => setRelinked(true)} onChangeAccount={() => void account.reload()} />
      )}
      {sharing.embedded && (
        <ConfirmDialog
          title={t('share.embeddedTitle')}
          confirm={t('share.publishAnyway')}
          onConfirm={() => void sharing.publish(true)}
          onClose={sharing.declineEmbedded}
        >
          {t('share.embeddedBody')}
          <span className="mt-3 block max-h-60 overflow-y-auto rounded-control border border-edge p-3 text-fg">
            {sharing.embedded.map(name => (
              <span key={name} className="block truncate">
                • {name}
              </span>
            ))}
          </span>
        </ConfirmDialog>
      )}
      {sharing.newKey && (
        <ConfirmDialog
          danger
          title={t('share.newKeyTitle')}
          confirm={t('share.publishAnyway')}
          onConfirm={() => void sharing.publish(true, true)}
          onClose={sharing.declineNewKey}
        >
          {t('share.newKeyBody')}
        </ConfirmDialog>
      )}
    </Dialog>
  )
}
