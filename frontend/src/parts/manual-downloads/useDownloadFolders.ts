import { patchSettings, useSettings } from '../../state/settings'

/** Where files are looked for that the player has to download. Until they change it, that is their own download folder. */
export const useDownloadFolders = () => ({
  downloadFolders: useSettings(state => state.settings?.manual_download_folders) ?? [],
  onDownloadFoldersChange: (manual_download_folders: string[]) => void patchSettings({ manual_download_folders }),
})
