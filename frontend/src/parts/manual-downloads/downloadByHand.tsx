import { Download } from 'lucide-react'
import type { BlockedFile } from '../../native/records'
import { closeDialog, openDialog } from '../../state/ui'
import { Dialog } from '../../ui/Dialog'
import { ManualDownloads, type ManualFiles } from './ManualDownloads'
import { useDownloadFolders } from './useDownloadFolders'

let lastAnswer: Promise<unknown> = Promise.resolve()

/** Has the player download files that the launcher may not fetch. Answers null when they give up. One dialog follows the other. */
export function downloadByHand(title: string, files: BlockedFile[]): Promise<ManualFiles | null> {
  if (files.length === 0) return Promise.resolve([])
  const answer = lastAnswer.then(() => askFor(title, files))
  lastAnswer = answer
  return answer
}

const askFor = (title: string, files: BlockedFile[]) =>
  new Promise<ManualFiles | null>(answer => {
    const end = (found: ManualFiles | null) => {
      answer(found)
      closeDialog('manual-downloads')
    }
    openDialog('manual-downloads', <ManualDownloadsDialog {...{ title, files }} onEnd={end} />, () => answer(null))
  })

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
