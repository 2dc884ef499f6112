import { useEffect } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { PageLoader } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { FormField } from '../../ui/fields'
import { SelectMenu } from '../../ui/SelectMenu'

/** Whether the chosen combination can be installed. */
export type VersionStatus = 'ok' | 'checking' | 'error' | 'unavailable'

export interface VersionPickerProps {
  loader: PageLoader
  mc: string
  setMc: (version: string) => void
  /** "stable" or an exact version. */
  loaderVersion: string
  setLoaderVersion: (version: string) => void
  onStatus?: (status: VersionStatus) => void
}

export function VersionPicker({ loader, mc, setMc, loaderVersion, setLoaderVersion, onStatus }: VersionPickerProps) {
  const t = useTranslate()
  const versions = useNative('minecraft-versions:false', () => call('minecraft_versions', { includeSnapshots: false }))
  const modded = loader !== 'vanilla' && mc !== ''
  const builds = useNative(modded ? `loader-versions:${loader}@${mc}` : null, () =>
    call('loader_versions', { loader, minecraftVersion: mc }),
  )
  const status: VersionStatus =
    loader === 'vanilla' ? 'ok'
    : !modded || builds.loading ? 'checking'
    : builds.error ? 'error'
    : builds.value?.length ? 'ok'
    : 'unavailable'

  useEffect(() => onStatus?.(status), [onStatus, status])
  useEffect(() => {
    const newest = versions.value?.find(version => version.kind === 'release')
    if (mc === '' && newest) setMc(newest.id)
  }, [versions.value, mc, setMc])

  return (
    <>
      <FormField label={t('versionPicker.mcVersion')}>
        <SelectMenu
          value={mc}
          onChange={setMc}
          options={(versions.value ?? []).map(({ id }) => ({ value: id, label: id }))}
          placeholder={t(versions.loading ? 'mods.loadingVersions' : 'versionPicker.selectVersion')}
          loading={versions.loading}
        />
      </FormField>
      {loader !== 'vanilla' && (
        <FormField label={t('versionPicker.loaderVersion')}>
          <SelectMenu
            value={loaderVersion}
            onChange={setLoaderVersion}
            options={[
              { value: 'stable', label: t('versionPicker.latestStable') },
              ...(builds.value ?? []).map(({ version, stable }) => ({
                value: version,
                label: version + (stable ? '' : t('versionPicker.betaSuffix')),
              })),
            ]}
            disabled={status === 'unavailable'}
            loading={builds.loading}
          />
        </FormField>
      )}
    </>
  )
}
