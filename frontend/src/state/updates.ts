import { create } from 'zustand'
import type { UpdateInfo } from '../native/records'
import { call } from '../native/transport'

interface Updates {
  /** The running version; null until it is known. */
  version: string | null
  /** Whether there is a place to look for newer versions. */
  canLook: boolean
  /** The answer to the last look. */
  latest: UpdateInfo | null
  /** Whether the user is to be told of the latest version. */
  noticed: boolean
}

export const useUpdates = create<Updates>(() => ({ version: null, canLook: false, latest: null, noticed: false }))

const { setState: set } = useUpdates

export async function loadVersion() {
  const [version, reason] = await Promise.all([call('app_version'), call('update_block_reason')])
  set({ version, canLook: reason === null })
  return { version, canLook: reason === null }
}

export async function lookForUpdate() {
  const answer = await call('check_for_update')
  const latest = { ...answer, version: answer.version.trim().replace(/^v+/, '') }
  set({ latest })
  return latest
}

export const noticeUpdate = (noticed: boolean) => set({ noticed })

/** Nothing is installed by the launcher itself: the page is where the user gets the new version. */
export const openDownloadPage = () => call('install_update')
