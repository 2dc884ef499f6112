import { call } from '../../native/transport'
import { patchSettings, useSettings } from '../../state/settings'
import { useNative } from '../../state/useNative'

/** Where files are looked for that the player has to download; the user's own download folder, unless told otherwise. */
export function useDownloadFolders() {
  const own = useSettings(state => state.settings?.manual_download_folders) ?? []
  const usual = useNative('download-folder', () => call('default_download_dir')).value
  return {
    downloadFolders: own.length > 0 || !usual ? own : [usual],
    onDownloadFoldersChange: (manual_download_folders: string[]) => void patchSettings({ manual_download_folders }),
  }
}
