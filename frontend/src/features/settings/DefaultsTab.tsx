import { AppWindow, MemoryStick, Rocket, Terminal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { FormField, OptionalTextField, ToggleRow } from '../../ui/fields'
import { ResolutionFields } from '../../ui/instanceFields'
import { SectionCard, TwoColumnLayout } from '../../ui/layout'
import { MemoryRange } from '../../ui/memory'
import { SelectMenu } from '../../ui/SelectMenu'
import type { SettingsEditor } from './editor'
import { JavaCard } from './JavaCard'
import { RuntimesCard } from './RuntimesCard'

/** What instances fall back on. */
export function DefaultsTab(editor: SettingsEditor) {
  const { settings, save, reset } = editor
  const t = useTranslate()
  const java = useNative('java', () => call('java_info', { instanceId: '' }))
  return (
    <TwoColumnLayout>
      <SectionCard
        title={t('settings.memory.title')}
        icon={<MemoryStick />}
        onReset={reset('default_max_memory_mb', 'default_min_memory_mb')}
      >
        <MemoryRange
          max={settings.default_max_memory_mb}
          min={settings.default_min_memory_mb}
          onChange={(default_max_memory_mb, default_min_memory_mb) =>
            save({ default_max_memory_mb, default_min_memory_mb })
          }
          note={t('settings.memory.note')}
        />
      </SectionCard>

      <SectionCard
        title={t('settings.start.title')}
        icon={<Rocket />}
        onReset={reset('launch_behavior', 'console_on_launch', 'console_on_crash', 'console_on_quit')}
      >
        <FormField label={t('settings.start.window')}>
          <SelectMenu
            label={t('settings.start.window')}
            value={settings.launch_behavior}
            onChange={launch_behavior => save({ launch_behavior })}
            options={[
              { value: 'keep', label: t('settings.start.keep') },
              { value: 'hide', label: t('settings.start.hide') },
              { value: 'quit', label: t('settings.start.quit') },
            ]}
          />
        </FormField>
        <ToggleRow
          label={t('settings.start.consoleOnLaunch')}
          checked={settings.console_on_launch}
          onChange={console_on_launch => save({ console_on_launch })}
        />
        <ToggleRow
          label={t('settings.start.consoleOnCrash')}
          checked={settings.console_on_crash}
          onChange={console_on_crash => save({ console_on_crash })}
        />
        <ToggleRow
          label={t('settings.start.consoleOnQuit')}
          checked={settings.console_on_quit}
          onChange={console_on_quit => save({ console_on_quit })}
        />
      </SectionCard>

      <SectionCard title={t('settings.window.title')} icon={<AppWindow />} onReset={reset('default_resolution')}>
        <FormField label={t('settings.window.size')} hint={t('settings.window.sizeHint')}>
          <ResolutionFields
            value={settings.default_resolution}
            onChange={default_resolution => save({ default_resolution })}
          />
        </FormField>
      </SectionCard>

      <JavaCard {...editor} java={java} />

      <SectionCard
        title={t('settings.commands.title')}
        icon={<Terminal />}
        onReset={reset('pre_launch_command', 'post_exit_command')}
      >
        <FormField label={t('settings.commands.pre')} hint={t('settings.commands.preHint')}>
          <OptionalTextField
            aria-label={t('settings.commands.pre')}
            value={settings.pre_launch_command}
            onCommit={pre_launch_command => save({ pre_launch_command })}
            placeholder={t('settings.commands.prePlaceholder')}
            className="font-mono text-xs"
          />
        </FormField>
        <FormField label={t('settings.commands.post')} hint={t('settings.commands.postHint')}>
          <OptionalTextField
            aria-label={t('settings.commands.post')}
            value={settings.post_exit_command}
            onCommit={post_exit_command => save({ post_exit_command })}
            placeholder={t('settings.commands.postPlaceholder')}
            className="font-mono text-xs"
          />
        </FormField>
      </SectionCard>

      <RuntimesCard info={java.value} onChanged={java.reload} />
    </TwoColumnLayout>
  )
}
