import { useCallback, useMemo, useState } from 'react'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { filesAt } from './fileTree'
import { chosen, contentOf, storedDraft, usualDraft, withNewMods, withUpdatedMods, type Draft, type StoredChoice } from './draft'

interface Start {
  /** undefined while it is not known yet; null for what is usual. */
  stored: StoredChoice | null | undefined
  /** Whether a new pack has flavours. */
  unsup?: boolean
}

/** What an instance has for a pack, and what of it is chosen. Nothing is chosen for good until somebody changes it. */
export function usePackDraft(instanceId: string, { stored, unsup = false }: Start) {
  const tree = useNative(`export-tree:${instanceId}`, () => call('export_tree', { instanceId }))
  const [edited, setEdited] = useState<Draft | null>(null)
  const content = useMemo(() => tree.value && contentOf(tree.value), [tree.value])
  const draft = useMemo(() => {
    if (!content || stored === undefined) return null
    const start = stored ? storedDraft(stored, content) : usualDraft(content, unsup)
    return withNewMods(withUpdatedMods(edited ?? start, content), content)
  }, [content, stored, unsup, edited])
  const files = useMemo(() => filesAt(content?.files ?? [], draft?.files ?? []), [content, draft?.files])
  return {
    content,
    draft,
    /** The chosen files that are there. */
    files,
    /** Whether somebody changed anything. */
    isEdited: edited !== null,
    error: tree.error,
    loading: tree.loading,
    reload: tree.reload,
    edit: setEdited,
    /** What is chosen, for a pack of this format. */
    chosen: (format: string) => chosen(draft!, content!, format),
    /** Goes back to what it started from. */
    reset: useCallback(() => setEdited(null), []),
  }
}

export type PackDraft = ReturnType<typeof usePackDraft>
