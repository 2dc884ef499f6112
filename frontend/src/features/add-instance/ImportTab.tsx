import { FolderOpen, Import } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { ImportCandidate, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { loaderNamed } from '../../parts/version-picker/loaders'
import { sayError } from '../../state/say'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { showWork } from '../../state/work'
import { Button } from '../../ui/Button'
import { ChoiceRow } from '../../ui/ChoiceRow'
import { InstanceIcon } from '../../ui/instancePictures'
import { Skeleton } from '../../ui/layout'
import { EmptyState } from '../../ui/states'
import { Form } from './Form'

interface Props {
  /** Has the player choose a modpack's file. */
  onOpenFile: () => void
  onCreated: (instance: Instance) => void
  onFailed: () => void
}

const keyOf = ({ source, key }: ImportCandidate) => `${source}:${key}`
const sources: Record<string, string> = { prism: 'Prism Launcher', modrinth: 'Modrinth App' }

/** Instances that other launchers keep on this machine. */
export function ImportTab({ onOpenFile, onCreated, onFailed }: Props) {
  const t = useTranslate()
  const scan = useNative('importable', () => call('scan_importable'))
  const [selected, setSelected] = useState<string[]>([])
  const [busy, setBusy] = useState(false)
  const found = scan.value ?? []
  const keys = found.map(keyOf)
  const chosen = keys.filter(key => selected.includes(key)) // some may be gone since
  const all = chosen.length === keys.length

  const importChosen = async () => {
    setBusy(true)
    try {
      const instances = await showWork('__import__', t('addInstance.importing'), () => call('import_external', { keys: chosen }))
      const last = instances.at(-1)
      if (last) return onCreated(last)
    } catch (error) {
      onFailed()
      showError(error)
    }
    setBusy(false)
  }
  return (
    <Form
      footer={
        <Button variant="primary" icon={<Import />} busy={busy} disabled={chosen.length === 0} onClick={() => void importChosen()}>
          {chosen.length > 0 ? t('addInstance.importSelected', { count: chosen.length }) : t('addInstance.importSelectedNone')}
        </Button>
      }
    >
      <div className="flex items-center gap-4 rounded-card border border-edge p-4">
        <p className="mr-auto">
          <strong className="block font-medium text-fg">{t('addInstance.packFile')}</strong>
          <span className="text-xs text-muted">{t('addInstance.packFileHint')}</span>
        </p>
        <Button icon={<FolderOpen />} disabled={busy} onClick={onOpenFile}>
          {t('addInstance.openPackFile')}
        </Button>
      </div>
      <p className="text-soft">{t('addInstance.importDesc')}</p>
      {scan.loading && !scan.value ? (
        <div aria-label={t('addInstance.scanning')} className="flex flex-col gap-2">
          {[0, 1, 2, 3].map(row => (
            <Skeleton key={row} className="h-15 w-full" />
          ))}
        </div>
      ) : found.length === 0 ? (
        <EmptyState icon={<Import />} title={scan.error ? sayError(scan.error) : t('addInstance.noImports')} />
      ) : (
        <div>
          <p className="mb-2 flex justify-between text-xs text-muted">
            {t('addInstance.foundSelected', { found: found.length, selected: chosen.length })}
            <button type="button" disabled={busy} onClick={() => setSelected(all ? [] : keys)} className="text-accent hover:underline">
              {t(all ? 'addInstance.clearAll' : 'addInstance.selectAll')}
            </button>
          </p>
          <div className="flex flex-col gap-1.5">
            {found.map(one => {
              const key = keyOf(one)
              const on = chosen.includes(key)
              return (
                <ChoiceRow
                  key={key}
                  chosen={on}
                  disabled={busy}
                  onChoose={() => setSelected(on ? chosen.filter(other => other !== key) : [...chosen, key])}
                  icon={<InstanceIcon value={one.icon} size={36} />}
                  title={<span className="truncate">{one.name}</span>}
                  description={
                    <>
                      {[`${loaderNamed(one.loader)} · ${one.minecraft}`, one.group].filter(Boolean).join(' · ')}
                      {one.unsupported && (
                        <span className="block text-warn">{t('addInstance.importLacks', { parts: one.unsupported.join(', ') })}</span>
                      )}
                    </>
                  }
                  end={<span className="shrink-0 text-2xs text-muted">{sources[one.source] ?? one.source}</span>}
                />
              )
            })}
          </div>
        </div>
      )}
    </Form>
  )
}
