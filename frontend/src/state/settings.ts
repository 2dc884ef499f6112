import { create } from 'zustand'
import type { InstanceFolder, LauncherSettings } from '../native/records'
import { call } from '../native/transport'
import { RecordEditor } from './recordEditor'
import { showError } from './ui'

/** `settings` is null until they are loaded. */
export const useSettings = create<{ settings: LauncherSettings | null }>(() => ({ settings: null }))

let editor: RecordEditor<LauncherSettings> | undefined

const show = (settings: LauncherSettings) => useSettings.setState({ settings })

export const getSettings = () => useSettings.getState().settings

export function receiveSettings(settings: LauncherSettings) {
  editor ??= new RecordEditor(settings, {
    show,
    save: changes => call('save_settings', { changes }),
    load: () => call('get_settings'),
    refused: showError,
  })
  editor.receive(settings)
  show(editor.value)
}

/** The only way to change settings: shows the change at once and saves it. */
export const patchSettings = (fields: Partial<LauncherSettings>) => editor?.patch(fields)

/** Changes the instance list's folders as they are by now: an import may have made one that is not shown yet. */
export async function changeFolders(change: (folders: InstanceFolder[]) => InstanceFolder[]) {
  await call('get_settings').then(receiveSettings, () => {})
  const settings = getSettings()
  if (settings) await patchSettings({ instance_folders: change(settings.instance_folders) })
}

export const flushSettings = async () => (await editor?.flush()) ?? true
