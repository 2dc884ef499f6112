import { CircleCheck, CircleMinus, CirclePlus, PencilLine, RefreshCw, type LucideIcon } from 'lucide-react'
import { useMemo } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import type { Instance, PackShare, ShareDiffEntry } from '../../native/records'
import { call } from '../../native/transport'
import type { PackChoice } from '../../parts/pack-selection/packChoice'
import { useNative } from '../../state/useNative'
import { IconButton } from '../../ui/Button'
import { EmptyState, LoadState } from '../../ui/states'
import { VirtualList } from '../../ui/VirtualItems'

interface Props {
  instance: Instance
  share: PackShare
  choice: PackChoice
}

const states: Record<string, { icon: LucideIcon; tone: string; label: TextKey }> = {
  added: { icon: CirclePlus, tone: 'text-patina-400', label: 'share.diffAdded' },
  modified: { icon: PencilLine, tone: 'text-warn', label: 'share.diffModified' },
  removed: { icon: CircleMinus, tone: 'text-danger', label: 'share.diffRemoved' },
}
const order = Object.keys(states)

/** In what the instance differs from its published version, file by file. */
export function ChangesTab({ instance: { id: instanceId }, share, choice }: Props) {
  const t = useTranslate()
  const diff = useNative(`share-diff:${instanceId}:${share.last_published}`, async () => {
    choice.reload() // it names what came since, which is then no surprise to whoever publishes it
    await choice.settled().catch(() => {})
    return call('share_diff', { instanceId })
  })
  const sorted = useMemo(
    () => diff.value?.toSorted((a, b) => order.indexOf(a.status) - order.indexOf(b.status) || a.path.localeCompare(b.path)),
    [diff.value],
  )
  return (
    <div className="flex h-full min-h-0 flex-col gap-2">
      <header className="flex shrink-0 items-center gap-4 text-xs">
        {sorted &&
          order.map(status => {
            const { icon: Icon, tone, label } = states[status]!
            return (
              <span key={status} className={`flex items-center gap-1.5 tabular-nums ${tone}`}>
                <Icon className="size-3.5" />
                {t(label)} {sorted.filter(entry => entry.status === status).length}
              </span>
            )
          })}
        <span className="ml-auto">
          <IconButton
            icon={<RefreshCw className={diff.loading ? 'animate-spin' : ''} />}
            title={t('common.refresh')}
            disabled={diff.loading}
            onClick={() => void diff.reload()}
          />
        </span>
      </header>
      <p className="shrink-0 text-2xs text-muted">{t('share.diffHint')}</p>
      <LoadState
        of={{ ...diff, value: sorted }}
        empty={<EmptyState icon={<CircleCheck className="text-patina-400" />} title={t('share.diffInSync')} text={t('share.diffInSyncBody')} />}
      >
        {entries => (
          <VirtualList label={t('share.tabChanges')} items={entries} itemKey={pathOf} rowHeight={30} className="menu-scroll overflow-y-auto py-1">
            {Entry}
          </VirtualList>
        )}
      </LoadState>
    </div>
  )
}

const pathOf = (entry: ShareDiffEntry) => entry.path

const Entry = (entry: ShareDiffEntry) => <Line {...entry} />

function Line({ path, status }: ShareDiffEntry) {
  const t = useTranslate()
  const { icon: Icon, tone, label } = states[status] ?? states.modified!
  return (
    <p className="flex h-7.5 cursor-default items-center gap-2.5">
      <Icon aria-label={t(label)} className={`size-4 shrink-0 ${tone}`} />
      <span title={path} className={`selectable truncate ${status === 'removed' ? 'text-muted line-through' : 'text-fg'}`}>
        {path === '__pack_settings__' ? t('share.diffPackSettings') : path}
      </span>
    </p>
  )
}
