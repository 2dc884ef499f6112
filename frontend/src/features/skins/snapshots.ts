import type { SkinViewer } from 'skinview3d'
import type { Model } from './skin'
import { loadTexture } from './textures'

export interface Look {
  skin: string
  model: Model
  cape: string | null
}

/** Pictures of a player from both sides, as addresses. */
export interface Snapshot {
  front: string
  back: string
}

const taken = new Map<string, Snapshot>()
let last: Promise<unknown> = Promise.resolve()
let viewer: SkinViewer | null = null
let closing: ReturnType<typeof setTimeout> | undefined

/** The player's turn about the vertical axis when seen from the front. */
export const baseTurn = 0.5

export const keyOf = ({ skin, model, cape }: Look) => `${skin}|${model}|${cape ?? ''}`
export const knownSnapshot = (look: Look) => taken.get(keyOf(look))

/**
 * One after another and by one viewer: a page gets only a few 3D canvases, and each takes long to make. `wanted` is
 * asked when the turn comes.
 */
export function takeSnapshot(look: Look, wanted: () => boolean): Promise<Snapshot | null> {
  const result = last.then(async () => knownSnapshot(look) ?? (wanted() ? draw(look) : null))
  last = result.catch(() => {})
  return result
}

async function draw(look: Look) {
  const [skin, cape] = await Promise.all([loadTexture(look.skin), look.cape && loadTexture(look.cape).catch(() => null)])
  const from = await openViewer()
  from.loadSkin(skin, { model: look.model === 'slim' ? 'slim' : 'default' })
  if (cape) from.loadCape(cape)
  else from.loadCape(null)
  const snapshot = { front: shoot(from, baseTurn), back: shoot(from, baseTurn + Math.PI) }
  taken.set(keyOf(look), snapshot)
  await new Promise(done => setTimeout(done)) // lets the page draw in between
  return snapshot
}

async function openViewer() {
  const { SkinViewer } = await import('skinview3d')
  if (!viewer) {
    viewer = new SkinViewer({ width: 200, height: 250, renderPaused: true, fov: 20, zoom: 1.11 })
    viewer.playerWrapper.position.y -= 4
  }
  clearTimeout(closing)
  closing = setTimeout(closeViewer, 10_000)
  return viewer
}

function shoot(from: SkinViewer, turn: number) {
  from.playerWrapper.rotation.y = turn
  from.render()
  const copy = document.createElement('canvas') // reading the 3D canvas itself takes several times as long
  copy.width = from.canvas.width
  copy.height = from.canvas.height
  copy.getContext('2d')!.drawImage(from.canvas, 0, 0)
  return copy.toDataURL()
}

function closeViewer() {
  viewer?.dispose()
  viewer?.renderer.forceContextLoss()
  viewer = null
}
