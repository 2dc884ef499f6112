// Controls for fields of an instance that can be edited in more than one place.
import { useTranslate } from '../i18n/TranslationScope'
import type { Instance } from '../native/records'
import { NumberField, TextArea } from './fields'
import { SelectMenu } from './SelectMenu'

interface ResolutionProps {
  value: [number, number] | null
  onChange: (value: [number, number] | null) => void
}

const largest = 65_535

/** The size of the game's window. Emptying either field leaves it to the game. */
export function ResolutionFields({ value, onChange }: ResolutionProps) {
  const t = useTranslate()
  const [width, height] = value ?? [null, null]
  return (
    <div className="flex items-center gap-2">
      <NumberField
        label={t('ui.width')}
        value={width}
        min={640}
        max={largest}
        placeholder="1280"
        onChange={wide => onChange(wide === null ? null : [wide, height ?? 720])}
      />
      <span className="text-muted">×</span>
      <NumberField
        label={t('ui.height')}
        value={height}
        min={480}
        max={largest}
        placeholder="720"
        onChange={high => onChange(high === null ? null : [width ?? 1280, high])}
      />
    </div>
  )
}

interface FieldProps {
  instance: Instance
  onSaveInstance: (fields: Partial<Instance>) => void
}

/** What the Java menu shows for an instance. */
export const javaChoice = ({ java_policy, java_path }: Instance) =>
  java_policy === null ? 'default' : java_path === null ? java_policy : 'custom'

export function JavaMenu({ instance, onSaveInstance }: FieldProps) {
  const t = useTranslate()
  return (
    <SelectMenu
      label={t('instanceSettings.java.title')}
      value={javaChoice(instance)}
      onChange={choice => {
        if (choice === 'custom') onSaveInstance({ java_policy: choice })
        else onSaveInstance({ java_policy: choice === 'default' ? null : choice, java_path: null })
      }}
      options={[
        { value: 'default', label: t('instanceSettings.java.default') },
        { value: 'auto', label: t('instanceSettings.java.auto') },
        { value: 'system', label: t('instanceSettings.java.system') },
        { value: 'custom', label: t('instanceSettings.java.custom') },
      ]}
    />
  )
}

/** One argument a word: an argument cannot contain a blank. */
export function JvmArguments({ instance, onSaveInstance, rows }: FieldProps & { rows: number }) {
  const t = useTranslate()
  return (
    <TextArea
      rows={rows}
      aria-label={t('instanceSettings.jvm.arguments')}
      placeholder="-XX:+UseG1GC"
      value={instance.extra_jvm_args.join(' ')}
      onCommit={text => onSaveInstance({ extra_jvm_args: text.split(/\s+/).filter(word => word !== '') })}
      className="font-mono text-xs"
    />
  )
}
