import { Layers } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { loaders, versionFrom, versionText } from '../../parts/version-picker/loaders'
import { useSupportedLoaders } from '../../parts/version-picker/useSupportedLoaders'
import { VersionPicker, type VersionStatus } from '../../parts/version-picker/VersionPicker'
import { pushToast } from '../../state/toasts'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import { SegmentedControl } from '../../ui/SegmentedControl'
import type { CardProps } from './card'

/**
 * A change of version takes an installation, so it is gathered here and applied as one. Needs a key that changes with
 * the instance's version: its pack may move to another one meanwhile.
 */
export function VersionCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  const stored = loaders.find(({ kind }) => kind === instance.loader)!
  const storedVersion = versionText(instance.loader_version)
  const [loader, setLoader] = useState(stored)
  const [mc, setMc] = useState(instance.minecraft_version)
  const [loaderVersion, setLoaderVersion] = useState(storedVersion)
  const [status, setStatus] = useState<VersionStatus>('ok')
  const supported = useSupportedLoaders(mc)

  const changed = loader !== stored || mc !== instance.minecraft_version || loaderVersion !== storedVersion
  const apply = async () => {
    const version = { minecraft_version: mc, loader: loader.kind, loader_version: versionFrom(loaderVersion) }
    if (await onSaveInstance(version)) pushToast(t('instanceSettings.version.updatedToast'))
  }
  return (
    <SectionCard title={t('instanceSettings.version.title')} icon={<Layers />}>
      <FormField label={t('instanceSettings.version.modLoader')} hint={t('instanceSettings.version.modLoaderHint')}>
        <SegmentedControl
          size="sm"
          className="w-full"
          value={loader.id}
          onChange={id => {
            setLoader(loaders.find(one => one.id === id)!)
            setLoaderVersion('stable')
          }}
          options={loaders.map(({ id, label }) => {
            if (supported?.includes(id) ?? true) return { id, label }
            return { id, label, disabled: true, title: t('versionPicker.loaderUnavailable', { loader: label, mc }) }
          })}
        />
      </FormField>
      <VersionPicker loader={loader.id} {...{ mc, setMc, loaderVersion, setLoaderVersion }} onStatus={setStatus} />
      <div className="flex items-center gap-4">
        <p className="mr-auto text-2xs text-muted">{t('instanceSettings.version.modsNote')}</p>
        <Button
          variant={changed ? 'primary' : 'normal'}
          disabled={!changed || mc === '' || status === 'unavailable' || status === 'checking'}
          onClick={apply}
        >
          {t('instanceSettings.version.apply')}
        </Button>
      </div>
    </SectionCard>
  )
}
