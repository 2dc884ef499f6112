import { useEffect, useRef } from 'react'
import { loadTexture } from './textures'

/** The outside of a cape. */
export function CapeThumbnail({ url }: { url: string }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    let current = true
    const draw = (picture: HTMLImageElement) => {
      const brush = canvas.current?.getContext('2d')
      if (!current || !brush) return
      const unit = picture.naturalWidth / 64
      brush.imageSmoothingEnabled = false
      brush.clearRect(0, 0, 50, 80)
      brush.drawImage(picture, unit, unit, 10 * unit, 16 * unit, 0, 0, 50, 80)
    }
    loadTexture(url).then(draw).catch(() => {})
    return () => void (current = false)
  }, [url])
  return <canvas ref={canvas} width={50} height={80} className="rounded-[4px]" />
}
