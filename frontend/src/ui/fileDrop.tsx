import { FileDown } from 'lucide-react'
import { useState, type DragEvent, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'

const carriesFiles = ({ dataTransfer }: DragEvent) =>
  ['Files', 'text/uri-list'].some(type => dataTransfer.types.includes(type)) // WebKitGTK names files as addresses

/** Takes files that are dropped on an element with these properties. `over` while some hover there. */
export function useFileDrop(active: boolean, onDrop: (files: File[]) => void) {
  const [over, setOver] = useState(false)
  const hover = (event: DragEvent) => {
    if (!active || !carriesFiles(event)) return
    event.preventDefault()
    setOver(true)
  }
  return {
    over: over && active,
    onDragEnter: hover,
    onDragOver: hover,
    onDragLeave: (event: DragEvent) => {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false)
    },
    onDrop: (event: DragEvent) => {
      setOver(false)
      const files = [...event.dataTransfer.files]
      if (!active || files.length === 0) return
      event.preventDefault()
      onDrop(files)
    },
  }
}

interface ZoneProps {
  active?: boolean
  onPack: (file: File) => void
  /** A ".packwiz" file, by its path: the link to a pack that somebody shares. */
  onShare: (path: string) => void
  /** Files were dropped, and none can be a pack. */
  onOther?: () => void
  className?: string
  children: ReactNode
}

/** A place on which pack files can be dropped. It says so while some hover there. */
export function PackDropZone({ active = true, onPack, onShare, onOther, className = '', children }: ZoneProps) {
  const t = useTranslate()
  const { over, ...target } = useFileDrop(active, files => {
    const pack = files.find(({ name }) => /\.(zip|mrpack)$/i.test(name))
    const share = files.map(file => ('path' in file ? String(file.path) : '')).find(path => /\.packwiz$/i.test(path))
    if (pack) onPack(pack)
    else if (share) onShare(share)
    else onOther?.()
  })
  return (
    <div className={`relative ${className}`} {...target}>
      {children}
      {over && (
        <div className="fade-in pointer-events-none absolute inset-2 z-10 grid place-content-center justify-items-center gap-1 rounded-card border-2 border-dashed border-ambrel-500 bg-ink-900/90">
          <FileDown className="mb-2 size-9 text-accent" />
          <p className="text-lg font-semibold text-fg">{t('addInstance.dropToImport')}</p>
          <p className="text-xs text-muted">{t('addInstance.dropHint')}</p>
        </div>
      )}
    </div>
  )
}
