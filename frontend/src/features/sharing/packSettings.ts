import { create } from 'zustand'
import type { Instance, SharePackParams } from '../../native/records'

type Draft = Partial<SharePackParams>

/** What the player has typed for a shared pack and not saved yet. It stays whatever else shows in between. */
const useDrafts = create<Record<string, Draft>>(() => ({}))
const keyOf = ({ id, share }: Instance) => `${id}:${share?.created_at}`

const changesTo = (stored: SharePackParams, draft: Draft): Draft =>
  Object.fromEntries(
    Object.entries(draft).filter(([key, value]) => JSON.stringify(value) !== JSON.stringify(stored[key as keyof Draft])),
  )

const isDirty = (draft: Draft | undefined) => draft !== undefined && Object.keys(draft).length > 0

export const hasUnsavedSettings = (instance: Instance) => isDirty(useDrafts.getState()[keyOf(instance)])
export const discardSettings = (instance: Instance) => useDrafts.setState({ [keyOf(instance)]: {} })

/** The settings that travel with a shared pack, as they are to become. */
export function usePackSettings(instance: Instance, stored: SharePackParams) {
  const key = keyOf(instance)
  const draft = useDrafts(drafts => drafts[key])
  const edit = (become: (draft: Draft) => Draft) => useDrafts.setState(drafts => ({ [key]: become(drafts[key] ?? {}) }))
  return {
    params: { ...stored, ...draft },
    dirty: isDirty(draft),
    change: (fields: Draft) => edit(draft => changesTo(stored, { ...draft, ...fields })),
    /** What was typed while these were on their way stays. */
    saved: (params: SharePackParams) => edit(draft => changesTo(params, draft)),
  }
}
