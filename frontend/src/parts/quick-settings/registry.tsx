import { Settings } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { Button } from '../../ui/Button'
import { OptionalTextField, TextArea, TextField, ToggleRow } from '../../ui/fields'
import { JavaMenu, JvmArguments, ResolutionFields } from '../../ui/instanceFields'
import { MemoryPair } from './MemoryPair'
import { PackActions, PackBranch, PackFlavors } from './packControls'
import type { QuickSetting, QuickSettingProps } from './quickSetting'

const commandField = (field: 'pre_launch_command' | 'post_exit_command', placeholder: string) =>
  function Command({ label, instance, onSaveInstance }: QuickSettingProps) {
    return (
      <OptionalTextField
        aria-label={label}
        value={instance[field]}
        onCommit={command => onSaveInstance({ [field]: command })}
        placeholder={placeholder}
        className="font-mono text-xs"
      />
    )
  }

/** The settings that can be pinned to an instance's play view, in the order in which they are offered. */
const quickSettings: QuickSetting[] = [
  { id: 'max_memory', label: 'instanceSettings.memory.title', Control: MemoryPair },
  { id: 'java', label: 'instanceSettings.java.title', Control: JavaMenu },
  {
    id: 'resolution',
    label: 'settings.window.size',
    Control: ({ instance, onSaveInstance }) => (
      <ResolutionFields value={instance.resolution} onChange={resolution => onSaveInstance({ resolution })} />
    ),
  },
  {
    id: 'modpack_actions',
    label: 'instanceSettings.modpack.title',
    applies: ({ pack }) => pack.kind !== 'none',
    Control: PackActions,
  },
  { id: 'branch', label: 'addInstance.branch', applies: ({ pack }) => pack.kind === 'packwiz', Control: PackBranch },
  {
    id: 'flavors',
    label: 'quickSettings.flavors',
    applies: ({ pack, share }) => pack.kind === 'packwiz' && pack.unsup && !share,
    Control: PackFlavors,
  },
  {
    id: 'show_news',
    label: 'instanceSettings.feeds.showNews',
    labelsItself: true,
    applies: ({ featured }) => featured,
    Control: ({ label, instance, onSaveInstance }) => (
      <ToggleRow label={label} checked={instance.show_news} onChange={show_news => onSaveInstance({ show_news })} />
    ),
  },
  {
    id: 'show_playercount',
    label: 'instanceSettings.feeds.showPlayers',
    labelsItself: true,
    applies: ({ featured }) => featured,
    Control: ({ label, instance, onSaveInstance }) => (
      <ToggleRow
        label={label}
        checked={instance.show_playercount}
        onChange={show_playercount => onSaveInstance({ show_playercount })}
      />
    ),
  },
  {
    id: 'jvm_args',
    label: 'instanceSettings.jvm.title',
    Control: props => <JvmArguments {...props} rows={2} />,
  },
  {
    id: 'pre_launch_command',
    label: 'instanceSettings.commands.pre',
    Control: commandField('pre_launch_command', 'e.g. mangohud'),
  },
  {
    id: 'post_exit_command',
    label: 'instanceSettings.commands.post',
    Control: commandField('post_exit_command', 'e.g. notify-send Closed'),
  },
  {
    id: 'notes',
    label: 'instanceSettings.details.notes',
    Control: function Notes({ label, instance, onSaveInstance }) {
      const t = useTranslate()
      return (
        <TextArea
          aria-label={label}
          rows={3}
          value={instance.notes ?? ''}
          onCommit={text => onSaveInstance({ notes: text.trim() || null })}
          placeholder={t('quickSettings.notesPlaceholder')}
        />
      )
    },
  },
  {
    id: 'tags',
    label: 'instanceSettings.details.tags',
    Control: function Tags({ label, instance, onSaveInstance }) {
      const t = useTranslate()
      const save = (text: string) => onSaveInstance({ tags: text.split(',').flatMap(tag => tag.trim() || []) })
      return (
        <TextField
          aria-label={label}
          value={instance.tags.join(', ')}
          onCommit={save}
          placeholder={t('quickSettings.tagsPlaceholder')}
        />
      )
    },
  },
  {
    id: 'open_settings',
    label: 'quickSettings.fullSettings',
    Control: function OpenSettings({ onOpenSettings }) {
      const t = useTranslate()
      return (
        <Button icon={<Settings />} onClick={onOpenSettings}>
          {t('quickSettings.openFullSettings')}
        </Button>
      )
    },
  },
]

/** Those that make sense for an instance. */
export const quickSettingsOf = (instance: Instance) => quickSettings.filter(({ applies }) => applies?.(instance) ?? true)

/** In the order in which they were pinned. */
export function pinnedQuickSettings(instance: Instance) {
  const offered = quickSettingsOf(instance)
  return (instance.pinned_settings ?? []).flatMap(id => offered.find(setting => setting.id === id) ?? [])
}
