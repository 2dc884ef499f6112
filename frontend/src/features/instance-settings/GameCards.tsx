import { AppWindow, MemoryStick, Terminal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { FormField, OptionalTextField, ToggleRow } from '../../ui/fields'
import { ResolutionFields } from '../../ui/instanceFields'
import { SectionCard } from '../../ui/layout'
import { MemoryRange } from '../../ui/memory'
import type { CardProps } from './card'

export function MemoryCard({ instance, settings, onSaveInstance }: CardProps) {
  const t = useTranslate()
  const { default_max_memory_mb, default_min_memory_mb } = settings
  const save = (max_memory_mb: number | null, min_memory_mb: number | null) =>
    onSaveInstance({ max_memory_mb, min_memory_mb })
  const clear = () => save(null, null)
  const own = instance.max_memory_mb !== null
  return (
    <SectionCard
      title={t('instanceSettings.memory.title')}
      icon={<MemoryStick />}
      onReset={clear}
      resetTitle={t('instanceSettings.resetToDefault')}
    >
      <ToggleRow
        label={t('instanceSettings.memory.override')}
        description={t('instanceSettings.memory.overrideDesc', { gb: Math.round(default_max_memory_mb / 1024) })}
        checked={own}
        onChange={on => (on ? save(default_max_memory_mb, default_min_memory_mb) : clear())}
      />
      {own && (
        <MemoryRange
          max={instance.max_memory_mb ?? default_max_memory_mb}
          min={instance.min_memory_mb ?? default_min_memory_mb}
          onChange={save}
        />
      )}
    </SectionCard>
  )
}

export function GameWindowCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  return (
    <SectionCard
      title={t('instanceSettings.window.title')}
      icon={<AppWindow />}
      onReset={() => onSaveInstance({ resolution: null })}
      resetTitle={t('instanceSettings.resetToDefault')}
    >
      <FormField label={t('instanceSettings.window.resOverride')} hint={t('instanceSettings.window.resHint')}>
        <ResolutionFields value={instance.resolution} onChange={resolution => onSaveInstance({ resolution })} />
      </FormField>
    </SectionCard>
  )
}

export function CommandsCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  return (
    <SectionCard
      title={t('instanceSettings.commands.title')}
      icon={<Terminal />}
      onReset={() => onSaveInstance({ pre_launch_command: null, post_exit_command: null })}
      resetTitle={t('instanceSettings.resetToDefault')}
    >
      <FormField label={t('instanceSettings.commands.pre')} hint={t('instanceSettings.commands.preHint')}>
        <OptionalTextField
          aria-label={t('instanceSettings.commands.pre')}
          value={instance.pre_launch_command}
          onCommit={pre_launch_command => onSaveInstance({ pre_launch_command })}
          placeholder={t('instanceSettings.commands.prePlaceholder')}
          className="font-mono text-xs"
        />
      </FormField>
      <FormField label={t('instanceSettings.commands.post')}>
        <OptionalTextField
          aria-label={t('instanceSettings.commands.post')}
          value={instance.post_exit_command}
          onCommit={post_exit_command => onSaveInstance({ post_exit_command })}
          placeholder={t('instanceSettings.commands.postPlaceholder')}
          className="font-mono text-xs"
        />
      </FormField>
    </SectionCard>
  )
}
