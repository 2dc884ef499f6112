import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Skeleton } from '../../ui/layout'
import { LoadFailed } from '../../ui/states'
import { TabBar, TabPanel } from '../../ui/Tabs'
import { FileList } from './FileList'
import { FlavorsTab } from './FlavorsTab'
import { ModList } from './ModList'
import type { PackChoice } from './packChoice'

interface Props {
  instanceId: string
  choice: PackChoice
  /** Whether the pack's format knows flavours, and descriptions of what is optional. */
  rich: boolean
  canRenewKey?: boolean
  /** Beside the tabs. */
  tools?: ReactNode
}

type Tab = 'mods' | 'files' | 'flavors'

/** Lets the player choose what of an instance goes into a pack. It fills its place. */
export function PackSelectionEditor({ instanceId, choice, rich, canRenewKey = false, tools }: Props) {
  const t = useTranslate()
  const [wanted, setTab] = useState<Tab>('mods')
  const { content, draft, isCurrent, error } = choice.useShown()
  if (error) return <LoadFailed error={error} onRetry={() => choice.reload()} />
  if (!content || !draft) return <Waiting />
  const tab = rich || wanted !== 'flavors' ? wanted : 'mods'
  const list = { choice, isCurrent }
  const tabs = [
    { id: 'mods' as const, label: t('instanceSettings.export.modal.mods'), count: content.mods.filter(mod => draft.mods.has(mod.path)).length },
    { id: 'files' as const, label: t('instanceSettings.export.modal.configs'), count: draft.files.size },
    ...(rich ? [{ id: 'flavors' as const, label: t('instanceSettings.export.modal.flavorGroups'), count: draft.unsup ? draft.flavors.groups.length : undefined }] : []),
  ]
  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <div className="flex shrink-0 items-center gap-2">
        <TabBar id="pack-content" size="sm" value={tab} onChange={setTab} tabs={tabs} className="mr-auto" />
        {tools}
      </div>
      <TabPanel id="pack-content" tab={tab} className="flex min-h-0 flex-1 flex-col">
        {tab === 'mods' ? (
          <ModList {...{ instanceId, draft, rich, ...list }} mods={content.mods} />
        ) : tab === 'files' ? (
          <FileList {...list} rows={content.files} chosen={draft.files} />
        ) : (
          <FlavorsTab
            {...{ instanceId, draft, canRenewKey }}
            onChange={details => choice.describe(() => details)}
            hasWeakHashes={content.mods.some(mod => mod.source === 'curseforge' && draft.mods.has(mod.path))}
          />
        )}
      </TabPanel>
    </div>
  )
}

const Waiting = () => (
  <div className="fade-in flex flex-col gap-2 [animation-delay:0.15s]">
    {Array.from({ length: 8 }, (_, i) => (
      <Skeleton key={i} className="h-10 w-full" />
    ))}
  </div>
)
