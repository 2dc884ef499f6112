import { Coffee, SquareTerminal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { FormField, OptionalTextField } from '../../ui/fields'
import { javaChoice, JavaMenu, JvmArguments } from '../../ui/instanceFields'
import { SectionCard } from '../../ui/layout'
import { RuntimeList } from '../../ui/RuntimeList'
import { SelectMenu } from '../../ui/SelectMenu'
import type { CardProps } from './card'
import { jvmPresets, matchingPreset } from './jvmPresets'

export function JavaCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  const runtimes = useNative('java-runtimes', () => call('list_java_runtimes'))
  return (
    <SectionCard
      title={t('instanceSettings.java.title')}
      icon={<Coffee />}
      onReset={() => onSaveInstance({ java_policy: null, java_path: null })}
      resetTitle={t('instanceSettings.resetToDefault')}
    >
      <FormField label={t('instanceSettings.java.forThis')} hint={t('instanceSettings.java.forThisHint')}>
        <JavaMenu {...{ instance, onSaveInstance }} />
      </FormField>
      {javaChoice(instance) === 'custom' && (
        <FormField label={t('instanceSettings.java.execPath')}>
          <OptionalTextField
            aria-label={t('instanceSettings.java.execPath')}
            value={instance.java_path}
            onCommit={java_path => onSaveInstance({ java_policy: 'custom', java_path })}
            placeholder={t('instanceSettings.java.pathPlaceholder')}
            className="font-mono text-xs"
          />
        </FormField>
      )}
      {runtimes.value && runtimes.value.length > 0 && (
        <FormField label={t('instanceSettings.java.downloaded')}>
          <RuntimeList runtimes={runtimes.value} onChanged={runtimes.reload} />
        </FormField>
      )}
    </SectionCard>
  )
}

export function JvmCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  const choose = (id: string) => {
    const preset = jvmPresets.find(one => one.id === id)
    if (preset) onSaveInstance({ extra_jvm_args: preset.args })
  }
  return (
    <SectionCard
      title={t('instanceSettings.jvm.title')}
      icon={<SquareTerminal />}
      onReset={() => onSaveInstance({ extra_jvm_args: [] })}
    >
      <FormField label={t('instanceSettings.jvm.preset')} hint={t('instanceSettings.jvm.presetHint')}>
        <SelectMenu
          label={t('instanceSettings.jvm.preset')}
          value={matchingPreset(instance.extra_jvm_args)?.id ?? 'custom'}
          onChange={choose}
          options={[
            ...jvmPresets.map(({ id, label }) => ({ value: id, label: t(label) })),
            { value: 'custom', label: t('instanceSettings.jvm.custom') },
          ]}
        />
      </FormField>
      <FormField label={t('instanceSettings.jvm.arguments')}>
        <JvmArguments {...{ instance, onSaveInstance }} rows={3} />
      </FormField>
    </SectionCard>
  )
}
