import { useEffect, useState } from 'react'
import type { ExportConfig, Instance } from '../../native/records'
import { call } from '../../native/transport'
import { useExportConfigs } from '../../state/exports'
import { losses, noFlavors } from '../../parts/pack-selection/FlavorsTab'
import { PackChoice } from '../../parts/pack-selection/packChoice'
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
  const { id: instanceId } = instance
  const configs = useExportConfigs(instanceId)
  const fresh: Details = { format: 'packwiz', name: instance.name, author: '', version: '1.0.0' }
  const [openId, setOpenId] = useState<string | null>(configId ?? null)
  const config = configs.value?.find(({ id }) => id === openId) ?? null
  const [edited, setEdited] = useState<Partial<Details>>({})
  /** Since it was saved. */
  const [changed, setChanged] = useState(false)
  /** What was typed or chosen, and is in no file yet. */
  const [atRisk, setAtRisk] = useState(false)
  /** Until then nothing else may be chosen or changed: it would count as saved. */
  const [saving, setSaving] = useState(false)
  const touch = (isTouched: boolean) => {
    setChanged(isTouched)
    setAtRisk(isTouched)
  }
  /** Begins with a saved setup, or a usual pack. */
  const begin = (configId: string | null, unsup = false) =>
    new PackChoice(instanceId, {
      change: async (changes, setup) => {
        if (setup) return call('change_setup', { instanceId, setup, changes })
        const tree = await call('export_tree', { instanceId, configId })
        return configId ? tree : { ...tree, setup: { ...tree.setup, unsup } }
      },
      asks: false,
      onEdit: () => touch(true),
    })
  const [choice, setChoice] = useState(() => begin(openId))
  useEffect(() => choice.open(), [choice])
  const { draft } = choice.useShown()

  const details: Details = { ...(config ? detailsOf(config) : fresh), ...edited }
  const { hasAuthor } = formatOf(details.format)
  const change = (fields: Partial<Details>) => {
    setEdited({ ...edited, ...fields })
    touch(true)
  }
  const start = (id: string | null, unsup?: boolean) => {
    setOpenId(id)
    setEdited({})
    setChoice(begin(id, unsup))
    touch(false)
  }
  /** Only packwiz packs have flavours and signatures. */
  const contents = async () => {
    const setup = await choice.settled()
    const unsup = setup.unsup && details.format === 'packwiz'
    return { ...setup, unsup, sign: unsup && setup.sign }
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
    choice,
    details,
    changed,
    atRisk,
    saving,
    change,
    /** What the pack would lose as this kind. */
    lossesAs: (format: Format) => [
      ...(format !== 'packwiz' && draft ? losses(draft) : []),
      ...(!formatOf(format).hasAuthor && named.author !== '' ? [{ key: 'lostAuthor' as const }] : []),
    ],
    setFormat(format: Format) {
      setEdited({ ...edited, format })
      setChanged(true)
      if (format !== 'packwiz' && draft?.unsup) choice.describe(() => noFlavors)
    },
    open: (id: string) => start(id),
    startNew: () => start(null, true),
    export: () => {
      const shown = choice.ticked()
      return choice.hold(async () => {
        const { selection, unsup, sign, sign_format: signFormat } = await contents()
        const { minecraft_version: mc_version, loader } = instance
        const meta = { ...named, mc_version, loader: loaderName(loader), loader_version: null }
        const path = await call('export_modpack_selected', { instanceId, format: details.format, selection, meta, unsup, sign, signFormat, shown })
        setAtRisk(false)
        return path
      })
    },
    async save(name: string) {
      const { name: pack_name, ...others } = named
      const about = { id: config?.id ?? '', name: name.trim() || pack_name, format: details.format, pack_name, ...others, created_at: 0 }
      setSaving(true)
      try {
        const saved = await call('save_export_config', { instanceId, config: { ...(await contents()), ...about } })
        await configs.reload()
        setOpenId(saved.id)
        setEdited({})
        touch(false)
      } finally {
        setSaving(false)
      }
    },
    async remove(id: string) {
      await call('delete_export_config', { instanceId, configId: id })
      if (id === config?.id) {
        setEdited(details) // what was made of it stays
        touch(true)
        setOpenId(null)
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
