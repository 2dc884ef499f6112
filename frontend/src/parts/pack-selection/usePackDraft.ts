import { useCallback, useMemo, useState } from 'react'
import type { ExportConfig } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { chosen, contentOf, draftOf, withArrivals, type Content, type Draft } from './draft'

interface Start {
  /** undefined while it is not known yet; null for what is usual. */
  stored: ExportConfig | null | undefined
  /** Whether a new pack has flavours. */
  unsup?: boolean
  /** Whether the player is asked about what may be private before anybody gets it. */
  asks?: boolean
}

/** What an instance has for a pack, and what of it is chosen. Nothing is chosen for good until somebody changes it. */
export function usePackDraft(instanceId: string, { stored, unsup = false, asks = false }: Start) {
  const configId = stored?.id ?? null
  const key = stored === undefined ? null : `export-tree:${instanceId}:${configId ?? ''}`
  const tree = useNative(key, () => call('export_tree', { instanceId, configId }))
  const [edited, setEdited] = useState<{ draft: Draft; of: Content } | null>(null)
  const content = useMemo(() => tree.value && contentOf(tree.value), [tree.value])
  const draft = useMemo(() => {
    if (!content || stored === undefined) return null
    const fresh = draftOf(content, stored ?? { unsup, sign: false, sign_format: '' }, asks)
    return edited ? withArrivals(edited.draft, edited.of, content, fresh) : fresh
  }, [content, stored, unsup, asks, edited])
  return {
    content,
    draft,
    /** Whether somebody changed anything. */
    isEdited: edited !== null,
    error: tree.error,
    loading: tree.loading,
    reload: tree.reload,
    edit: (draft: Draft) => setEdited({ draft, of: content! }),
    /** What is chosen, for a pack of this format. */
    chosen: async (format: string) => {
      const { ticks, setup } = chosen(draft!, content!, format)
      return { ...setup, selection: await call('export_selection', { instanceId, ...ticks }) }
    },
    /** Goes back to what it started from. */
    reset: useCallback(() => setEdited(null), []),
  }
}

export type PackDraft = ReturnType<typeof usePackDraft>
