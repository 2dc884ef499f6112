import { Download } from 'lucide-react'
import type { BlockedFile } from '../../native/records'
import { closeDialog, openDialog } from '../../state/ui'
import { Dialog } from '../../ui/Dialog'
import { ManualDownloads, type ManualFiles } from './ManualDownloads'
import { useDownloadFolders } from './useDownloadFolders'

/** Has the player download files that the launcher may not fetch. Answers null when they give up. */
export function downloadByHand(title: string, files: BlockedFile[]): Promise<ManualFiles | null> {
  if (files.length === 0) return Promise.resolve([])
  return new Promise(resolve => {
    const end = (found: ManualFiles | null) => {
      closeDialog('manual-downloads')
      resolve(found)
    }
    openDialog('manual-downloads', <ManualDownloadsDialog {...{ title, files }} onEnd={end} />)
  })
}

interface Props {
  title: string
  files: BlockedFile[]
  onEnd: (found: ManualFiles | null) => void
}

function ManualDownloadsDialog({ title, files, onEnd }: Props) {
  const { downloadFolders, onDownloadFoldersChange } = useDownloadFolders()
  return (
    <Dialog title={title} icon={<Download />} width={640} height="min(620px, 100%)" className="" onClose={() => onEnd(null)}>
      {close => (
        <ManualDownloads
          {...{ title, files }}
          ofPack={false}
          folders={downloadFolders}
          onFoldersChange={onDownloadFoldersChange}
          onBack={close}
          onConfirm={onEnd}
        />
      )}
    </Dialog>
  )
}
