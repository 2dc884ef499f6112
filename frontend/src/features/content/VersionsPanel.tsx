import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { call } from '../../native/transport'
import { VersionList } from '../../parts/browse/VersionList'
import { installContent, tellRefusal } from '../../parts/installContent'
import { displayName } from '../../state/installedMods'
import { pushToast } from '../../state/toasts'
import { useNative } from '../../state/useNative'
import { typeOf } from './content'

interface Props {
  instanceId: string
  mod: InstalledMod
  onChanged: () => void
}

/** The versions that an installed project can be changed to. */
export function VersionsPanel({ instanceId, mod, onChanged }: Props) {
  const t = useTranslate()
  const { source, version_id } = mod
  const projectId = mod.project_id!
  const projectType = typeOf(mod.category)
  const versions = useNative(`content-versions:${instanceId}:${projectType}:${source}:${projectId}`, () =>
    call('content_versions', { instanceId, projectId, projectType, source }),
  )
  const [busy, setBusy] = useState<string | null>(null)
  const name = displayName(mod)
  const change = async (versionId: string) => {
    setBusy(versionId)
    try {
      const installed = await installContent({ instanceId, name, projectId, versionId, projectType, source })
      if (installed) {
        const n = installed.dependencies.length
        pushToast(n > 0 ? t('mods.contentUpdatedDeps', { name, n, count: n }) : t('mods.contentUpdated', { name }), 'success')
        onChanged()
      }
    } catch (error) {
      tellRefusal(instanceId, name, error)
    }
    setBusy(null)
  }
  return (
    <div
      className="menu-scroll fade-in mb-3 ml-13 max-h-72 cursor-auto overflow-y-auto"
      onClick={event => event.stopPropagation()} // the row has a click and keys of its own
      onKeyDown={event => event.key !== 'Escape' && event.key !== 'Tab' && event.stopPropagation()}
    >
      {versions.value?.length === 0 ? (
        <p className="py-6 text-center text-muted">{t('mods.noVersions')}</p>
      ) : (
        <VersionList
          {...{ instanceId, projectId, source, busy }}
          versions={versions}
          onPick={versionId => void change(versionId)}
          installedVersion={version_id}
        />
      )}
    </div>
  )
}
