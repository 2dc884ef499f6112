import { useState } from 'react'
import type { ExportConfig, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { useExportConfigs } from '../../state/exports'
import type { Draft } from '../../parts/pack-selection/draft'
import { losses, withoutFlavors } from '../../parts/pack-selection/FlavorsTab'
import { usePackDraft } from '../../parts/pack-selection/usePackDraft'
import { formatOf, type Format } from './formats'

/** What a pack says about itself. */
interface Details {
  format: Format
  name: string
  author: string
  version: string
}

const loaderName = (loader: string) => loader.replace('_', '')

/** A pack in the making: what it says and holds, and the saved setup that it comes from. */
export function useExportSetup(instance: Instance, configId: string | undefined) {
  const configs = useExportConfigs(instance.id)
  const fresh: Details = { format: 'packwiz', name: instance.name, author: '', version: '1.0.0' }
  const [wantedId, open] = useState<string | null>(configId ?? null)
  const config = configs.value?.find(({ id }) => id === wantedId) ?? null
  const [edited, setEdited] = useState<Partial<Details>>({})
  const [unsup, setUnsup] = useState(false)
  const isKnown = wantedId === null || configs.value !== undefined || configs.error !== undefined
  const pack = usePackDraft(instance.id, { stored: isKnown ? config : undefined, unsup })
  /** Since it was saved. */
  const [changed, setChanged] = useState(false)
  /** What was typed or chosen, and is in no file yet. */
  const [atRisk, setAtRisk] = useState(false)

  const details: Details = { ...(config ? detailsOf(config) : fresh), ...edited }
  const { hasAuthor } = formatOf(details.format)
  const change = (fields: Partial<Details>) => {
    setEdited({ ...edited, ...fields })
    setChanged(true)
    setAtRisk(true)
  }
  const editContent = (draft: Draft) => {
    pack.edit(draft)
    setChanged(true)
    setAtRisk(true)
  }
  const start = (id: string | null) => {
    open(id)
    setEdited({})
    pack.reset()
    setChanged(false)
    setAtRisk(false)
  }
  const named = {
    name: details.name.trim(),
    author: hasAuthor ? details.author.trim() : '',
    version: details.version.trim() || fresh.version,
  }
  return {
    configs: configs.value ?? [],
    config,
    /** The setup that the instance's share publishes. */
    sharedId: instance.share?.config_id,
    pack,
    details,
    changed,
    atRisk,
    change,
    editContent,
    /** What the pack would lose as this kind. */
    lossesAs: (format: Format) => [
      ...(format !== 'packwiz' && pack.draft ? losses(pack.draft) : []),
      ...(!formatOf(format).hasAuthor && named.author !== '' ? [{ key: 'lostAuthor' as const }] : []),
    ],
    setFormat(format: Format) {
      setEdited({ ...edited, format })
      setChanged(true)
      if (format !== 'packwiz' && pack.draft?.unsup) pack.edit(withoutFlavors(pack.draft))
    },
    open: (id: string) => start(id),
    startNew() {
      start(null)
      setUnsup(true)
    },
    async export() {
      const { selection, unsup, sign, sign_format: signFormat } = await pack.chosen(details.format)
      const { minecraft_version: mc_version, loader } = instance
      const meta = { ...named, mc_version, loader: loaderName(loader), loader_version: null }
      const choice = { format: details.format, selection, meta, unsup, sign, signFormat }
      const path = await call('export_modpack_selected', { instanceId: instance.id, ...choice })
      setAtRisk(false)
      return path
    },
    async save(name: string) {
      const { name: pack_name, ...others } = named
      const record = { id: config?.id ?? '', name: name.trim() || pack_name, format: details.format, pack_name, ...others, created_at: 0 }
      const saved = await call('save_export_config', { instanceId: instance.id, config: { ...record, ...(await pack.chosen(details.format)) } })
      await configs.reload()
      open(saved.id)
      setEdited({})
      setChanged(false)
      setAtRisk(false)
    },
    async remove(id: string) {
      await call('delete_export_config', { instanceId: instance.id, configId: id })
      if (id === config?.id) {
        setEdited(details) // what was made of it stays
        if (pack.draft) pack.edit(pack.draft)
        open(null)
      }
      await configs.reload()
    },
  }
}

const detailsOf = ({ format, pack_name, author, version }: ExportConfig): Details => ({
  format: formatOf(format).id,
  name: pack_name,
  author,
  version: version || '1.0.0',
})

export type ExportSetup = ReturnType<typeof useExportSetup>
