import { useEffect } from 'react'
import { useInstances } from '../state/instances'
import { isInUse, useOperations } from '../state/operations'
import { workOnPack } from '../state/packs'
import { closeDialog, openDialog, showError } from '../state/ui'
import { later } from './later'

const ExportDialog = later(async () => (await import('../features/export/ExportDialog')).ExportDialog)
const ShareManager = later(async () => (await import('../features/sharing/ShareManager')).ShareManager)

/** The instance that a dialog is about. The dialog closes when it is gone. */
function useInstance(id: string, dialog: string) {
  const instance = useInstances(state => state.instances.find(instance => instance.id === id))
  const isGone = instance === undefined
  useEffect(() => {
    if (isGone) closeDialog(dialog)
  }, [isGone, dialog])
  return instance
}

/** Lets the player make a file of an instance, from a saved setup if one is named. */
export const openExport = (instanceId: string, configId?: string) =>
  openDialog('export', <Export instanceId={instanceId} configId={configId} />)

function Export({ instanceId, configId }: { instanceId: string; configId: string | undefined }) {
  const instance = useInstance(instanceId, 'export')
  return instance && <ExportDialog instance={instance} configId={configId} onClose={() => closeDialog('export')} />
}

export const openSharing = (instanceId: string) => openDialog('sharing', <Sharing instanceId={instanceId} />)

function Sharing({ instanceId }: { instanceId: string }) {
  const instance = useInstance(instanceId, 'sharing')
  const inUse = useOperations(all => isInUse(all, instanceId))
  const sync = () => void workOnPack(instanceId, 'sync_from_shared').catch(showError)
  return instance && <ShareManager instance={instance} inUse={inUse} onSync={sync} onClose={() => closeDialog('sharing')} />
}
