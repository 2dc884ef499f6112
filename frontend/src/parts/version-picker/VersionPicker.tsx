import { useEffect, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { McVersion, PageLoader } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SelectMenu } from '../../ui/SelectMenu'
import { Warning } from '../../ui/Warning'
import { loaderNamed } from './loaders'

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

const useMinecraftVersions = (includeSnapshots: boolean, wanted: boolean) =>
  useNative(wanted ? `minecraft-versions:${includeSnapshots}` : null, () => call('minecraft_versions', { includeSnapshots }))

const versionLabel = ({ id, kind }: McVersion) => (kind === 'release' ? id : `${id} (${kind})`)

export function VersionPicker({ loader, mc, setMc, loaderVersion, setLoaderVersion, onStatus }: VersionPickerProps) {
  const t = useTranslate()
  const [typing, setTyping] = useState(false)
  const [snapshots, setSnapshots] = useState(false)
  const releases = useMinecraftVersions(false, true)
  const all = useMinecraftVersions(true, snapshots)
  const versions = (snapshots ? all.value : undefined) ?? releases.value ?? []
  const newest = (versions.find(version => version.kind === 'release') ?? versions[0])?.id
  const list = snapshots ? all : releases
  const missing = list.error !== undefined && versions.length === 0

  const choose = (version: string) => {
    setMc(version)
    setLoaderVersion('stable') // an exact version may not exist for another game version
  }

  const modded = loader !== 'vanilla' && mc !== ''
  const builds = useNative(modded ? `loader-versions:${loader}@${mc}` : null, () =>
    call('loader_versions', { loader, minecraftVersion: mc }),
  )
  const ended = builds.error?.code === 'loader-ended'
  const status: VersionStatus =
    loader === 'vanilla' ? 'ok'
    : !modded || builds.loading ? 'checking'
    : builds.error && !ended ? 'error'
    : builds.value?.length ? 'ok'
    : 'unavailable'

  useEffect(() => onStatus?.(status), [onStatus, status])
  useEffect(() => {
    if (mc === '' && !typing && newest) setMc(newest)
  }, [newest, mc, typing, setMc])

  return (
    <>
      <FormField
        label={
          <span className="flex items-center gap-1.5">
            <span className="mr-auto">{t('versionPicker.mcVersion')}</span>
            {!typing && (
              <SmallSwitch on={snapshots} onClick={() => setSnapshots(!snapshots)}>
                {t('versionPicker.snapshots')}
              </SmallSwitch>
            )}
            <SmallSwitch
              title={t(typing ? 'versionPicker.pickFromListTitle' : 'versionPicker.typeManuallyTitle')}
              onClick={() => setTyping(!typing)}
            >
              {t(typing ? 'versionPicker.pickFromList' : 'versionPicker.typeManually')}
            </SmallSwitch>
          </span>
        }
      >
        {typing ? (
          <input
            autoFocus
            value={mc}
            onChange={event => choose(event.target.value.trim())}
            placeholder={t('versionPicker.typePlaceholder')}
            aria-label={t('versionPicker.mcVersion')}
            spellCheck={false}
            className="field"
          />
        ) : (
          <SelectMenu
            value={mc}
            onChange={choose}
            options={versions.map(version => ({ value: version.id, label: versionLabel(version) }))}
            placeholder={mc || t(list.loading ? 'mods.loadingVersions' : 'versionPicker.selectVersion')}
            loading={list.loading}
            label={t('versionPicker.mcVersion')}
          />
        )}
        {missing && !typing && (
          <Warning>
            <span title={list.error?.message}>{t('versionPicker.listFailed')}</span>
            <Button size="sm" variant="quiet" onClick={list.reload} className="-my-1.5 ml-auto">
              {t('versionPicker.tryAgain')}
            </Button>
          </Warning>
        )}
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
            label={t('versionPicker.loaderVersion')}
          />
          {status === 'unavailable' && (
            <Warning>
              {ended
                ? t('page.error.loaderEnded')
                : t('versionPicker.loaderUnavailable', { loader: loaderNamed(loader), mc })}
            </Warning>
          )}
        </FormField>
      )}
    </>
  )
}

interface SmallSwitchProps {
  on?: boolean
  title?: string
  onClick: () => void
  children: string
}

const SmallSwitch = ({ on, title, onClick, children }: SmallSwitchProps) => (
  <button
    type="button"
    title={title}
    aria-pressed={on}
    onClick={onClick}
    className="rounded-full bg-fg/6 px-2 py-px text-2xs font-medium text-muted transition-colors hover:bg-fg/12 hover:text-fg aria-pressed:bg-ambrel-500/16 aria-pressed:text-accent"
  >
    {children}
  </button>
)
