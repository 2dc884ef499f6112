import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Skeleton } from '../../ui/layout'
import { LoadFailed } from '../../ui/states'
import { TabBar, TabPanel } from '../../ui/Tabs'
import type { Draft } from './draft'
import { FileList } from './FileList'
import { FlavorsTab } from './FlavorsTab'
import { ModList } from './ModList'
import type { PackDraft } from './usePackDraft'

interface Props {
  instanceId: string
  pack: PackDraft
  /** Whether the pack's format knows flavours, and descriptions of what is optional. */
  rich: boolean
  canRenewKey?: boolean
  onChange: (draft: Draft) => void
  /** Beside the tabs. */
  tools?: ReactNode
}

type Tab = 'mods' | 'files' | 'flavors'

/** Lets the player choose what of an instance goes into a pack. It fills its place. */
export function PackSelectionEditor({ instanceId, pack, rich, canRenewKey = false, onChange, tools }: Props) {
  const t = useTranslate()
  const [wanted, setTab] = useState<Tab>('mods')
  const { content, draft, error, loading, reload } = pack
  if (!content || !draft) return error === undefined ? <Waiting /> : <LoadFailed error={error} onRetry={reload} />
  const tab = rich || wanted !== 'flavors' ? wanted : 'mods'
  const list = { busy: loading, onReload: () => void reload() }
  const clear = (kind: 'mods' | 'files') => onChange({ ...draft, [kind]: new Set(), dropped: [...draft.dropped, ...content.selection[kind]] })
  const tabs = [
    { id: 'mods' as const, label: t('instanceSettings.export.modal.mods'), count: content.mods.filter(mod => draft.mods.has(mod.path)).length },
    { id: 'files' as const, label: t('instanceSettings.export.modal.configs'), count: draft.files.size },
    ...(rich ? [{ id: 'flavors' as const, label: t('instanceSettings.export.modal.flavorGroups'), count: draft.unsup ? draft.groups.length : undefined }] : []),
  ]
  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <div className="flex shrink-0 items-center gap-2">
        <TabBar id="pack-content" size="sm" value={tab} onChange={setTab} tabs={tabs} className="mr-auto" />
        {tools}
      </div>
      <TabPanel id="pack-content" tab={tab} className="flex min-h-0 flex-1 flex-col">
        {tab === 'mods' ? (
          <ModList {...{ instanceId, draft, rich, onChange, ...list }} mods={content.mods} onClear={() => clear('mods')} />
        ) : tab === 'files' ? (
          <FileList
            {...list}
            rows={content.files}
            chosen={draft.files}
            onChange={files => onChange({ ...draft, files })}
            onClear={() => clear('files')}
          />
        ) : (
          <FlavorsTab
            {...{ instanceId, draft, onChange, canRenewKey }}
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
