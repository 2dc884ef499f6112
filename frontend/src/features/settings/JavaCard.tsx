import { Coffee, RefreshCw } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { JavaInfo } from '../../native/records'
import type { Loaded } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { FormField, OptionalTextField } from '../../ui/fields'
import { InfoRow, SectionCard } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'
import type { SettingsEditor } from './editor'

interface Props extends SettingsEditor {
  /** The answer of `java_info`. */
  java: Loaded<JavaInfo>
}

/** Which Java runs the games of instances that do not say so themselves. */
export function JavaCard({ settings, save, reset, java }: Props) {
  const t = useTranslate()
  const { java_policy, java_path } = settings
  const info = java.value
  const runtimes = info?.runtimes ?? []
  const isRuntime = runtimes.some(runtime => runtime.path === java_path)
  const choice = java_policy === 'custom' && isRuntime ? java_path! : java_policy
  const choose = (value: string) => {
    if (value === 'auto' || value === 'system') save({ java_policy: value })
    else if (value === 'custom') save({ java_policy: value, java_path: isRuntime ? null : java_path })
    else save({ java_policy: 'custom', java_path: value })
  }
  const system = [t('instanceSettings.java.system'), info?.system?.major].filter(Boolean).join(' ')
  return (
    <SectionCard title={t('settings.java.policyTitle')} icon={<Coffee />} onReset={reset('java_policy', 'java_path')}>
      <FormField label={t('settings.java.which')} hint={t('settings.java.whichHint')}>
        <div className="flex gap-2">
          <SelectMenu
            label={t('settings.java.which')}
            value={choice}
            onChange={choose}
            options={[
              { value: 'auto', label: t('settings.java.auto') },
              ...(info?.system || choice === 'system' ? [{ value: 'system', label: system }] : []),
              ...runtimes.map(({ path, label }) => ({ value: path, label })),
              { value: 'custom', label: t('instanceSettings.java.custom') },
            ]}
          />
          <Button icon={<RefreshCw />} busy={java.loading} onClick={java.reload}>
            {t('settings.java.rescan')}
          </Button>
        </div>
      </FormField>
      {choice === 'custom' && (
        <FormField label={t('instanceSettings.java.execPath')}>
          <OptionalTextField
            aria-label={t('instanceSettings.java.execPath')}
            value={java_path}
            onCommit={path => save({ java_policy: 'custom', java_path: path })}
            placeholder={t('instanceSettings.java.pathPlaceholder')}
            className="font-mono text-xs"
          />
        </FormField>
      )}
      <InfoRow
        label={t('instanceSettings.java.system')}
        value={info ? (systemVersion(info) ?? t('settings.java.notFound')) : '…'} // in its place from the start
      />
    </SectionCard>
  )
}

const systemVersion = ({ system }: JavaInfo) => system && (system.version ?? `Java ${system.major ?? '?'}`)
