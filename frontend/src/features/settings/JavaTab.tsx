import { Coffee, RefreshCw } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { JavaInfo } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { FormField, OptionalTextField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'
import type { SettingsEditor } from './editor'
import { RuntimesCard } from './RuntimesCard'

export function JavaTab(editor: SettingsEditor) {
  const java = useNative('java', () => call('java_info', { instanceId: '' }))
  return (
    <>
      <PolicyCard {...editor} info={java.value} scanning={java.loading} onRescan={java.reload} />
      {(java.value || java.loading) && <RuntimesCard info={java.value} onChanged={java.reload} />}
    </>
  )
}

interface PolicyProps extends SettingsEditor {
  info: JavaInfo | undefined
  scanning: boolean
  onRescan: () => void
}

function PolicyCard({ settings, save, reset, info, scanning, onRescan }: PolicyProps) {
  const t = useTranslate()
  const { java_policy, java_path } = settings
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
          {info && (
            <Button icon={<RefreshCw />} busy={scanning} onClick={onRescan}>
              {t('settings.java.rescan')}
            </Button>
          )}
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
    </SectionCard>
  )
}
