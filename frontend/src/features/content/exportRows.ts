import { sourceUrl } from '../../native/links'
import { runPool } from '../../native/runPool'
import type { InstalledMod } from '../../native/records'
import { call } from '../../native/transport'
import { displayName, withInfos } from '../../state/installedMods'
import type { Column, ExportRow } from './exportColumns'

const rowOf = (mod: InstalledMod): ExportRow => ({
  name: displayName(mod),
  version: mod.version ?? '',
  filename: mod.filename,
  author: '',
  url: mod.project_id ? sourceUrl(mod.source, mod.project_id) : '',
  icon: mod.icon_url,
  body: '',
  source: mod.source,
  category: mod.category,
})

interface Wish {
  shown: readonly Column[]
  embed: boolean
  onProgress: (done: number, total: number) => void
}

/** The mods with what the chosen columns need of their providers. What cannot be had stays empty. */
export async function exportRows(instanceId: string, listed: readonly InstalledMod[], { shown, embed, onProgress }: Wish) {
  const mods = await withInfos(instanceId, listed)
  const rows = mods.map(rowOf)
  if (!embed && !shown.includes('author')) return rows
  const asked = mods.flatMap((mod, index) => (mod.source !== 'local' && mod.project_id ? [{ mod, row: rows[index]! }] : []))
  let done = 0
  if (asked.length > 0) onProgress(0, asked.length)
  await runPool(asked, 6, async ({ mod: { source, project_id }, row }) => {
    const detail = await call('content_detail', { instanceId, projectId: project_id!, source }).catch(() => null)
    if (detail) {
      row.author = detail.author ?? ''
      row.url = detail.url || row.url
      if (embed) {
        row.body = detail.body ?? ''
        row.icon = detail.icon_url || row.icon
      }
    }
    onProgress(++done, asked.length)
  })
  return rows
}
