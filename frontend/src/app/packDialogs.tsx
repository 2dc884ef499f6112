import type { AddInstanceDialogProps } from '../features/add-instance/AddInstanceDialog'
import type { Instance, QuickPlay } from '../native/records'
import { call } from '../native/transport'
import { useDownloadFolders } from '../parts/manual-downloads/useDownloadFolders'
import { findInstance, refreshInstances, selectInstance } from '../state/instances'
import { installPack, launchInstance, useOperations } from '../state/operations'
import { launchWithFlavors, needsFlavors, updatePack, workOnPack } from '../state/packs'
import { say } from '../state/say'
import { patchSettings, receiveSettings, useSettings } from '../state/settings'
import { pushToast } from '../state/toasts'
import { closeDialog, openDialog, showError, showInDialog, showView } from '../state/ui'
import { useNative } from '../state/useNative'
import { useShown } from '../ui/useShown'
import { later } from './later'

const AddInstanceDialog = later(async () => (await import('../features/add-instance/AddInstanceDialog')).AddInstanceDialog)
const UpdatePackDialog = later(async () => (await import('../features/add-instance/UpdatePackDialog')).UpdatePackDialog)
const FlavorsDialog = later(async () => (await import('../parts/pack-source/FlavorsDialog')).FlavorsDialog)

export const showInstance = (id: string) => {
  selectInstance(id)
  showView('play')
}

/** An import makes instances, and folders for them; some of them also where it fails. */
const reloadAll = () => Promise.all([refreshInstances(), call('get_settings').then(receiveSettings)]).catch(showError)

type AddInstanceStart = Pick<AddInstanceDialogProps, 'startTab' | 'importOnly' | 'share' | 'offered' | 'file'>

/** Opens the dialog, or gives the open one something else to start from. */
export const openAddInstance = (start: AddInstanceStart = {}) =>
  openDialog('add-instance', <AddInstance {...start} onClose={() => closeDialog('add-instance')} />)

async function showShare(input: string) {
  const share = await call('resolve_packwiz_share', { input })
  const name = `shared-pack:${share.pack_url}` // what was chosen for another pack stays below
  showInDialog(name, <AddInstance share={share} onClose={() => closeDialog(name)} />)
}

/** Opens a link or a ".packwiz" file that somebody shared, on top of what the player is doing. */
export const openShare = (input: string) => void showShare(input).catch(showError)

/** Opens the file that a start of the launcher was given, as `openShare` does. */
export function openPackFile(path: string) {
  if (/\.packwiz$/i.test(path)) return openShare(path)
  const name = `pack-file:${path}`
  showInDialog(name, <AddInstance offered={path} onClose={() => closeDialog(name)} />)
}

function AddInstance({ onClose, ...start }: AddInstanceStart & { onClose: () => void }) {
  const settings = useSettings(state => state.settings)
  const installing = useOperations(state => state.installs.length > 0)
  const featured = useNative('featured-packs', () => call('featured_packs'))
  const folders = useDownloadFolders()
  const open = useShown()
  /** Who has closed the dialog meanwhile is busy with something else. */
  const show = (id: string) => {
    if (!open.current) return false
    onClose()
    showInstance(id)
    return true
  }
  const created = async ({ id, name, pack }: Instance) => {
    await reloadAll()
    const isAwaited = show(id)
    if (pack.kind === 'packwiz') await workOnPack(id, 'sync_modpack').catch(showError) // the others bring their files along
    else if (!isAwaited) pushToast(say('page.installedInstance', { name }), 'success', () => showInstance(id))
  }
  return (
    <AddInstanceDialog
      {...start}
      installing={installing}
      featured={{
        packs: featured.value ?? [],
        enabled: settings?.show_featured ?? true,
        onOpen: id => {
          if (!settings?.show_featured) void patchSettings({ show_featured: true })
          show(id)
        },
      }}
      {...folders}
      onInstall={async (request, optional, manualMods) => {
        const id = await installPack(() => {
          const common = { name: request.name, source: request.source, optional, manualMods }
          if (request.kind === 'file') return call('install_modpack_file', { ...common, filePath: request.path })
          return call('install_modpack', { ...common, projectId: request.projectId, versionId: request.versionId })
        })
        if (id !== null) show(id)
      }}
      onCreated={created}
      onOpenShare={async input => {
        try {
          await showShare(input)
          if (!start.share) onClose() // a shared pack's dialog stays below
        } catch (error) {
          showError(error)
        }
      }}
      onImportFailed={() => void reloadAll()}
      onClose={onClose}
    />
  )
}

/** Moves an instance of a modpack to a version, or checks the one that it has. */
export function openPackUpdate(instance: Instance, wanted: string | null) {
  const { id, pack } = instance
  const update = (files: [string, string][]) => void updatePack(id, wanted, files).catch(showError)
  // Only CurseForge has files that the launcher may not fetch.
  if (pack.kind !== 'curseforge') return update([])
  openDialog('update-pack', <PackUpdate {...{ instance, projectId: pack.project_id, versionId: wanted ?? pack.file_id, update }} />)
}

interface PackUpdateProps {
  instance: Instance
  projectId: string
  versionId: string
  update: (files: [string, string][]) => void
}

const PackUpdate = ({ update, ...pack }: PackUpdateProps) => (
  <UpdatePackDialog
    {...pack}
    {...useDownloadFolders()}
    source="curseforge"
    onUpdate={update}
    onClose={() => closeDialog('update-pack')}
  />
)

/** Plays, after the player has chosen among the flavours of a pack that has some. */
export function playInstance(id: string, quickPlay: QuickPlay | null) {
  const instance = findInstance(id)
  if (!instance || !needsFlavors(instance)) return void launchInstance(id, quickPlay)
  const launch = (ids: string[]) => void launchWithFlavors(id, ids, quickPlay)
  openDialog(
    'flavors',
    <FlavorsDialog
      instance={instance}
      confirmLabel={say('page.installAndPlay')}
      onNone={() => launch([])}
      onConfirm={launch}
      onClose={() => closeDialog('flavors')}
    />,
  )
}
