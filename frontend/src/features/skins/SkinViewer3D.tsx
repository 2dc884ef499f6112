import type { SkinViewer } from 'skinview3d'
import { useEffect, useRef, useState } from 'react'
import type { Model } from './skin'
import { baseTurn } from './snapshots'
import { loadTexture } from './textures'

interface Props {
  skin: string
  cape: string | null
  model: Model
  width: number
  height: number
}

const framesPerSecond = 20 // enough for breathing, and little work for a machine that draws in software

async function open(canvas: HTMLCanvasElement, width: number, height: number) {
  const { SkinViewer, IdleAnimation } = await import('skinview3d')
  const viewer = new SkinViewer({ canvas, width, height, fov: 40, zoom: 0.92, renderPaused: true })
  viewer.playerWrapper.rotation.y = baseTurn
  const { controls } = viewer
  controls.enableZoom = controls.enablePan = false
  controls.minPolarAngle = controls.maxPolarAngle = Math.PI / 2
  controls.addEventListener('change', () => viewer.render())
  const idle = new IdleAnimation()
  const breathe = () => {
    if (document.hidden || document.documentElement.matches('.reduce-motion')) return
    idle.update(viewer.playerObject, 1 / framesPerSecond)
    viewer.render()
  }
  const clock = setInterval(breathe, 1000 / framesPerSecond)
  const close = () => {
    clearInterval(clock)
    viewer.dispose()
    viewer.renderer.forceContextLoss() // a page gets only a few
  }
  return { viewer, close }
}

/** The player, who stands there breathing and can be turned by dragging. */
export function SkinViewer3D({ skin, cape, model, width, height }: Props) {
  const place = useRef<HTMLDivElement>(null)
  const [viewer, setViewer] = useState<SkinViewer | null>(null)
  const [shown, setShown] = useState(false)

  useEffect(() => {
    const canvas = place.current!.appendChild(document.createElement('canvas')) // a closed one cannot be used again
    const opening = open(canvas, width, height)
    opening.then(({ viewer }) => canvas.isConnected && setViewer(viewer)).catch(() => {}) // without 3D it stays empty
    return () => {
      canvas.remove()
      setViewer(null)
      opening.then(({ close }) => close()).catch(() => {})
    }
  }, [width, height])

  useEffect(() => {
    if (!viewer) return
    let current = true
    const show = (picture: HTMLImageElement) => {
      if (!current) return
      viewer.loadSkin(picture, { model: model === 'slim' ? 'slim' : 'default' })
      viewer.render()
      setShown(true)
    }
    loadTexture(skin).then(show).catch(() => current && setShown(true))
    return () => void (current = false)
  }, [viewer, skin, model])

  useEffect(() => {
    if (!viewer) return
    let current = true
    const show = (picture: HTMLImageElement | null) => {
      if (!current) return
      if (picture) viewer.loadCape(picture)
      else viewer.loadCape(null)
      viewer.render()
    }
    if (cape) loadTexture(cape).then(show).catch(() => {})
    else show(null)
    return () => void (current = false)
  }, [viewer, cape])

  return (
    <div className="relative cursor-grab active:cursor-grabbing" style={{ width, height }}>
      <span className="absolute inset-x-10 bottom-2 h-7 rounded-[50%] bg-radial from-black/45 to-transparent to-70%" />
      <div ref={place} className={`absolute inset-0 transition-opacity duration-300 ${shown ? '' : 'opacity-0'}`} />
    </div>
  )
}
