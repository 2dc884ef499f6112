import { Check, Download, ExternalLink, FilePlus, FolderOpen, FolderPlus, X } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pickFolder, pickManualFile } from '../../native/files'
import type { BlockedFile } from '../../native/records'
import { call } from '../../native/transport'
import { openExternal } from '../../state/openExternal'
import { BackButton, Button, IconButton, Spinner } from '../../ui/Button'
import { StepFrame } from '../../ui/StepFrame'
import { Warning } from '../../ui/Warning'

/** The files that the player downloaded, each with the name that it should have and where it lies. */
export type ManualFiles = [string, string][]

interface Props {
  title: string
  /** They belong to a modpack, and not to single content. */
  ofPack: boolean
  files: BlockedFile[]
  /** Where the browser may have put them. */
  folders: string[]
  onFoldersChange: (folders: string[]) => void
  onBack: () => void
  onConfirm: (files: ManualFiles) => void
}

/** Has the user fetch the files that the launcher may not, and takes them as soon as they are there. */
export function ManualDownloads({ title, ofPack, files, folders, onFoldersChange, onBack, onConfirm }: Props) {
  const t = useTranslate()
  const { found, other, add } = useFoundFiles(files, folders)
  const [refusal, setRefusal] = useState<string | null>(null)
  const problem = refusal ?? (other && t('blockedMods.otherFile', { name: other }))
  const missing = files.filter(({ filename }) => !found[filename])
  const count = files.length
  const isComplete = missing.length === 0
  const proceed = () => onConfirm(files.map(({ filename }) => [filename, found[filename]!]))
  const proceedAlone = useEffectEvent(proceed)
  useEffect(() => {
    if (isComplete) proceedAlone() // the player is still in the browser
  }, [isComplete])

  const addFolder = async () => {
    const folder = await pickFolder()
    if (folder && !folders.includes(folder)) onFoldersChange([...folders, folder])
  }
  const addFile = async () => {
    const path = await pickManualFile()
    if (!path) return
    const name = path.split('/').at(-1)!
    const file = files.find(({ filename }) => filename.toLowerCase() === name.toLowerCase())
    if (!file) return setRefusal(t('blockedMods.notWanted', { name }))
    const accepted = await call('validate_manual_mod', { path, sha1: file.sha1 }).catch(() => false)
    setRefusal(accepted ? null : t('blockedMods.invalidFile', { name: file.filename }))
    if (accepted) add([[file.filename, path]])
  }
  return (
    <StepFrame
      lead={<BackButton onClick={onBack} title={t('common.back')} />}
      title={t('blockedMods.title')}
      subtitle={t('blockedMods.subtitle', { title, count })}
      footer={
        <Button
          variant="primary"
          icon={isComplete ? <Download /> : <Spinner />}
          disabled={!isComplete}
          onClick={proceed}
        >
          {t(isComplete ? 'blockedMods.continue' : 'blockedMods.waiting')}
        </Button>
      }
    >
      <p className="mb-5 text-soft">{t(ofPack ? 'blockedMods.explain' : 'blockedMods.explainContent', { count })}</p>

      <div className="mb-2 flex items-center gap-2">
        <h4 className="mr-auto text-sm font-semibold text-fg">
          {t('blockedMods.filesNeeded')} ({count - missing.length}/{count})
        </h4>
        <Button size="sm" icon={<FilePlus />} onClick={addFile}>
          {t('blockedMods.addFile')}
        </Button>
        <Button size="sm" icon={<ExternalLink />} onClick={() => missing.forEach(({ url }) => openExternal(url))}>
          {t('blockedMods.openAll')}
        </Button>
      </div>
      {problem && (
        <div className="mb-2">
          <Warning>{problem}</Warning>
        </div>
      )}
      <ul className="mb-6 flex flex-col gap-1.5">
        {files.map(({ id, filename, name, url }) => (
          <li key={id} className="flex items-center gap-3 rounded-control border border-edge bg-control py-2 pr-2 pl-3">
            {found[filename] ? <Check className="size-4.5 shrink-0 text-patina-400" /> : <Spinner className="size-4.5 shrink-0 text-muted" />}
            <span className="mr-auto min-w-0">
              <span className="block truncate text-sm font-medium text-fg">{name}</span>
              <span className="selectable block truncate font-mono text-2xs text-muted">{filename}</span>
            </span>
            <Button size="sm" variant="quiet" icon={<ExternalLink />} onClick={() => openExternal(url)}>
              {t('blockedMods.open')}
            </Button>
          </li>
        ))}
      </ul>

      <div className="mb-2 flex items-center gap-2">
        <h4 className="mr-auto text-sm font-semibold text-fg">{t('blockedMods.watchFolders')}</h4>
        <Button size="sm" icon={<FolderPlus />} onClick={addFolder}>
          {t('blockedMods.addFolder')}
        </Button>
      </div>
      {folders.length === 0 && <p className="text-xs text-muted">{t('blockedMods.noFolders')}</p>}
      {folders.map(folder => (
        <p key={folder} className="flex items-center gap-2.5 text-xs text-soft">
          <FolderOpen className="size-4 shrink-0 text-muted" />
          <span className="mr-auto truncate font-mono">{folder}</span>
          <IconButton
            icon={<X />}
            title={t('blockedMods.removeFolder')}
            size="sm"
            onClick={() => onFoldersChange(folders.filter(other => other !== folder))}
          />
        </p>
      ))}
    </StepFrame>
  )
}

/** The pause between two looks into the folders, in milliseconds. */
const pause = 1200

/**
 * Looks into the folders until every file is there. Answers where each lies, by its name, and the name of one in whose
 * place there is another file.
 */
function useFoundFiles(files: BlockedFile[], folders: string[]) {
  const [found, setFound] = useState<Record<string, string>>({})
  const [other, setOther] = useState<string>()
  const add = (more: ManualFiles) => setFound(known => ({ ...Object.fromEntries(more), ...known }))
  const scan = useEffectEvent(async () => {
    const wanted = files.filter(({ filename }) => !found[filename]).map(({ filename, sha1 }) => ({ filename, sha1 }))
    const asks = wanted.length > 0 && folders.length > 0
    const there = asks ? await call('scan_manual_mods', { folders, wanted }).catch(() => []) : []
    add(there.filter(([, path]) => path !== ''))
    setOther(there.find(([, path]) => path === '')?.[0])
  })
  useEffect(() => {
    let watching = true
    let timer: number
    const look = async () => {
      await scan()
      if (watching) timer = window.setTimeout(() => void look(), pause)
    }
    void look()
    return () => {
      watching = false
      clearTimeout(timer)
    }
  }, [])
  return { found, other, add }
}
