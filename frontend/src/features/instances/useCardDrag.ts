import { useEffect, useState, type DragEvent } from 'react'
import type { Instance } from '../../native/records'

/** Dragging cards between folders; null stands for the section of those in no folder. */
export function useCardDrag(instances: Instance[], folderIds: string[], onMove: (id: string, folder: string | null) => void) {
  const [draggedId, drag] = useState<string | null>(null)
  /** Undefined away from all sections. */
  const [over, setOver] = useState<string | null>()
  useScrollingAtEdges(draggedId !== null)

  const dragged = instances.find(instance => instance.id === draggedId)
  const home = dragged?.folder_id && folderIds.includes(dragged.folder_id) ? dragged.folder_id : null
  const sectionProps = (folder: string | null) => {
    const hover = (event: DragEvent) => {
      if (!dragged) return
      event.preventDefault()
      event.stopPropagation()
      setOver(folder)
    }
    const drop = (event: DragEvent) => {
      event.preventDefault()
      if (dragged && home !== folder) onMove(dragged.id, folder)
      drag(null) // a card that moves to another section never hears of the drag's end
    }
    return { onDragEnter: hover, onDragOver: hover, onDrop: drop }
  }
  return {
    dragged,
    drag,
    sectionProps,
    leaveSections: () => setOver(undefined),
    /** Whether the dragged card hovers over a folder that is not its own. */
    isTarget: (folder: string | null) => dragged !== undefined && over === folder && home !== folder,
  }
}

const edge = 60

/** The web view does not do this by itself during a drag. */
function useScrollingAtEdges(active: boolean) {
  useEffect(() => {
    const view = document.querySelector('[data-scrolls]')
    if (!active || !view) return
    const { top, bottom } = view.getBoundingClientRect()
    let speed = 0
    const follow = ({ clientY }: globalThis.DragEvent) => {
      speed = Math.min(clientY - top - edge, 0) + Math.max(clientY - bottom + edge, 0)
    }
    const timer = setInterval(() => view.scrollBy(0, speed / 3), 16)
    addEventListener('dragover', follow, true)
    return () => {
      clearInterval(timer)
      removeEventListener('dragover', follow, true)
    }
  }, [active])
}
