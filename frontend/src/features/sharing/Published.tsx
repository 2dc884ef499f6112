import { Check, Copy, ExternalLink, FileDown, FolderSync, TriangleAlert, Unlink } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { copyText, gitHosts } from '../../native/links'
import type { Instance, PackShare } from '../../native/records'
import { call } from '../../native/transport'
import { PackSelectionEditor } from '../../parts/pack-selection/PackSelectionEditor'
import { openExternal } from '../../state/openExternal'
import { disconnectShare } from '../../state/shares'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/Dialog'
import { InfoRow } from '../../ui/layout'
import { LinkField } from '../../ui/LinkField'
import { TabBar, TabPanel } from '../../ui/Tabs'
import { ChangesTab } from './ChangesTab'
import { DetailsTab } from './DetailsTab'
import { PublishButton } from './PublishButton'
import type { Sharing } from './useSharing'

interface Props {
  instance: Instance
  share: PackShare
  sharing: Sharing
  inUse: boolean
  onSync: () => void
  /** Whether to begin with what is published, where that differs: publishing would undo the work of another computer. */
  offersSync: boolean
}

type Tab = 'content' | 'details' | 'changes'

/** A shared instance: its link and its state on the left, what is shared on the right. */
export function Published(props: Props) {
  const { instance, share, sharing, inUse } = props
  const t = useTranslate()
  const [wanted, setTab] = useState<Tab>('content')
  const live = !share.incomplete
  const tab = live ? wanted : 'content'
  const busy = sharing.publishing || inUse
  return (
    <>
      <Sidebar {...props} />
      <div inert={busy} className={`flex min-w-0 flex-1 flex-col gap-3 p-5 transition-opacity ${busy ? 'opacity-60' : ''}`}>
        {live ? (
          <TabBar
            id="share"
            value={tab}
            onChange={setTab}
            tabs={[
              { id: 'content', label: t('share.tabContent') },
              { id: 'details', label: t('share.tabDetails') },
              { id: 'changes', label: t('share.tabChanges') },
            ]}
            className="self-start"
          />
        ) : (
          <h3 className="text-lg font-semibold text-fg">{t('share.whatToShare')}</h3>
        )}
        <TabPanel id="share" tab={tab} className="min-h-0 flex-1">
          {tab === 'content' ? (
            <PackSelectionEditor rich instanceId={instance.id} choice={sharing.choice} />
          ) : tab === 'details' ? (
            <DetailsTab instance={instance} share={share} onSaved={sharing.reloadState} />
          ) : (
            <ChangesTab instance={instance} share={share} choice={sharing.choice} />
          )}
        </TabPanel>
      </div>
    </>
  )
}

const dateTime = (date: string | null) => (date ? new Date(date).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' }) : '—')

function Sidebar({ instance, share, sharing, inUse, onSync, offersSync }: Props) {
  const t = useTranslate()
  const [wanted, setAsking] = useState<'sync' | 'disconnect' | null>()
  const { id: instanceId } = instance
  const { provider, incomplete } = share
  const { label } = gitHosts[provider]
  const { pending, publishing, link } = sharing
  const unconfirmed = instance.unconfirmed_share && !publishing
  const warns = pending || unconfirmed
  const asking = wanted === undefined && offersSync && pending ? 'sync' : wanted
  const saveFile = () =>
    call('write_share_file', { instanceId }).then(path => {
      pushToast(t('share.fileSaved', { path }), 'success')
      call('reveal_path', { path }).catch(() => {})
    }, showError)
  const disconnect = async () => {
    try {
      await sharing.choice.hold(() => disconnectShare(instanceId))
      pushToast(t('share.disconnectedToast'), 'success')
    } catch (error) {
      showError(error)
    }
  }
  return (
    <aside className="menu-scroll flex w-72 shrink-0 flex-col gap-4 overflow-y-auto border-r border-edge bg-ink-950/30 p-5">
      {incomplete ? (
        <div role="alert" className="flex gap-2.5 rounded-card border border-danger/40 bg-danger/10 p-3">
          <TriangleAlert className="size-4 shrink-0 text-danger" />
          <div>
            <h3 className="font-semibold text-danger">{t('share.incompleteTitle')}</h3>
            <p className="text-xs text-soft">{t(unconfirmed ? 'share.unconfirmed' : 'share.incompleteBanner', { provider: label })}</p>
          </div>
        </div>
      ) : (
        <Link link={link.value ?? ''} />
      )}
      <div className="flex flex-col gap-2">
        {!incomplete && (
          <p role="status" className={`flex gap-2 text-xs ${warns ? 'text-warn' : 'text-muted'}`}>
            {warns ? <TriangleAlert className="size-4 shrink-0" /> : <Check className="size-4 shrink-0 text-patina-400" />}
            {t(unconfirmed ? 'share.unconfirmed' : pending ? 'share.pendingChanges' : 'share.upToDate', { provider: label })}
          </p>
        )}
        <PublishButton {...{ sharing, provider }} disabled={inUse} quiet={!incomplete && !warns}>
          {t(incomplete ? 'share.finishPublishing' : 'share.publishUpdate')}
        </PublishButton>
      </div>
      {!incomplete && (
        <>
          <div className="flex flex-col gap-1.5 border-t border-edge pt-4">
            <InfoRow label={t('share.lastPublished')} value={dateTime(share.last_published)} />
            <InfoRow label={t('share.version')} value={share.published_version ?? '—'} />
            <button
              type="button"
              title={t('share.openRepo')}
              onClick={() => openExternal(share.repo_url)}
              className="flex items-center gap-1.5 self-start text-xs text-accent hover:underline"
            >
              <span className="truncate">
                {label}: {share.repo_owner}/{share.repo_name}
              </span>
              <ExternalLink className="size-3 shrink-0" />
            </button>
          </div>
          <div inert={publishing} className="-ml-2 flex flex-col items-start">
            <Button variant="quiet" size="sm" icon={<FolderSync />} disabled={inUse} onClick={() => setAsking('sync')}>
              {t('share.syncFromShared')}
            </Button>
            <Button variant="quiet" size="sm" icon={<FileDown />} onClick={saveFile}>
              {t('share.saveFile')}
            </Button>
            <Button
              variant="quiet"
              size="sm"
              icon={<Copy />}
              onClick={async () => (await copyText(share.pack_url)) && pushToast(t('share.packUrlCopied'), 'success')}
            >
              {t('share.copyPackUrl')}
            </Button>
          </div>
        </>
      )}
      <div inert={publishing} className="mt-auto -ml-2">
        <Button variant="quiet" size="sm" icon={<Unlink />} onClick={() => setAsking('disconnect')} className="hover:text-danger!">
          {t('share.disconnect')}
        </Button>
      </div>
      {asking && (
        <ConfirmDialog
          danger={asking === 'disconnect'}
          title={t(asking === 'sync' ? 'share.syncTitle' : 'share.disconnectTitle')}
          confirm={t(asking === 'sync' ? 'share.syncFromShared' : 'share.disconnect')}
          onConfirm={() => (asking === 'sync' ? onSync() : void disconnect())}
          onClose={() => setAsking(null)}
        >
          {asking === 'sync' ? t('share.syncBody') : t('share.disconnectBody', { provider: label })}
        </ConfirmDialog>
      )}
    </aside>
  )
}

function Link({ link }: { link: string }) {
  const t = useTranslate()
  return (
    <section className="flex flex-col gap-2">
      <h3 className="flex items-center gap-2 font-semibold text-fg">
        <span className="size-2 rounded-full bg-patina-400" />
        {t('share.liveTitle')}
      </h3>
      <LinkField link={link} label={t('share.shareLinkLabel')} />
    </section>
  )
}
