import { LayoutGrid, Plus } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, InstanceFolder } from '../../native/records'
import { Button } from '../../ui/Button'
import { InstanceIcon } from '../../ui/images'
import { EmptyState, View } from '../../ui/layout'
import { loaderLabel } from '../version-picker/loaders'

export interface InstancesViewProps {
  instances: Instance[]
  showFeatured: boolean
  folders: InstanceFolder[]
  settingsAccent: string | null
  selectedId: string | null
  runningIds: ReadonlySet<string>
  maintainingIds: ReadonlySet<string>
  workingIds: ReadonlySet<string>
  /** The instance that a pack install is making. */
  installingId: string | null
  onSaveFolders: (folders: InstanceFolder[]) => void
  onSaveInstance: (id: string, fields: Partial<Instance>) => void
  /** Selects and shows the play view. */
  onSelect: (id: string) => void
  onOpenSettings: (id: string) => void
  onAdd: () => void
  onPlay: (id: string) => void
  onDelete: (id: string) => void
}

export function InstancesView({ instances, selectedId, onSelect, onAdd }: InstancesViewProps) {
  const t = useTranslate()
  const add = (
    <Button variant="primary" icon={<Plus />} onClick={onAdd}>
      {t('instances.newInstance')}
    </Button>
  )
  return (
    <View title={t('instances.title')} actions={instances.length > 0 && add}>
      {instances.length === 0 ? (
        <EmptyState icon={<LayoutGrid />} title={t('instances.empty')}>
          {add}
        </EmptyState>
      ) : (
        <ul className="stagger grid grid-cols-[repeat(auto-fill,minmax(196px,1fr))] gap-3">
          {instances.map(({ id, name, icon, loader, minecraft_version }) => (
            <li key={id}>
              <button
                type="button"
                aria-pressed={id === selectedId}
                onClick={() => onSelect(id)}
                className="hover-lift flex w-full flex-col gap-3 rounded-card border border-edge bg-ink-850 p-4 text-left shadow-card aria-pressed:border-ambrel-500/60"
              >
                <InstanceIcon value={icon} size={56} />
                <span className="min-w-0 self-stretch">
                  <span className="block truncate text-base font-semibold text-fg">{name}</span>
                  <span className="block text-xs text-muted">
                    {loaderLabel(loader)} {minecraft_version}
                  </span>
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </View>
  )
}
