import { getSettings, patchSettings } from '../state/settings'
import { loadVersion, lookForUpdate, noticeUpdate, openDownloadPage, useUpdates } from '../state/updates'
import { closeDialog, openDialog, showError } from '../state/ui'
import { later } from './later'

// What the launcher says of itself: its commands, its version and newer ones.

const AboutView = later(async () => (await import('../features/about/AboutView')).AboutView)
const ChangelogDialog = later(async () => (await import('../features/about/ChangelogDialog')).ChangelogDialog)
const UpdateNotesDialog = later(async () => (await import('../features/about/ChangelogDialog')).UpdateNotesDialog)
const UpdateNotice = later(async () => (await import('../features/about/UpdateNotice')).UpdateNotice)

export function openAbout() {
  const close = () => closeDialog('about')
  openDialog('about', <AboutView onShowChangelog={() => openChangelog(false)} onClose={close} />)
}

export function openChangelog(updated: boolean) {
  const { version } = useUpdates.getState()
  const close = () => closeDialog('changelog')
  if (version) openDialog('changelog', <ChangelogDialog version={version} updated={updated} onClose={close} />)
}

/** Tells once what an update has brought, and looks for the next one. */
export async function greetVersion() {
  const { version, canLook } = await loadVersion()
  const settings = getSettings()
  if (!settings) return
  const { last_version, auto_update } = settings
  if (last_version !== version) {
    if (last_version && canLook) openChangelog(true)
    void patchSettings({ last_version: version })
  }
  if (auto_update && canLook) noticeUpdate((await lookForUpdate()).available)
}

export function LatestVersion() {
  const { latest, noticed } = useUpdates()
  if (!latest || !noticed) return null
  const { version, notes } = latest
  const close = () => closeDialog('update-notes')
  return (
    <UpdateNotice
      latest={latest}
      onShowNotes={() => openDialog('update-notes', <UpdateNotesDialog version={version} notes={notes ?? ''} onClose={close} />)}
      onGet={() => openDownloadPage().then(() => noticeUpdate(false), showError)}
      onClose={() => noticeUpdate(false)}
    />
  )
}
