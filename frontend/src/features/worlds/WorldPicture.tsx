import { useState } from 'react'
import { fileSrc } from '../../native/files'
import type { WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { box } from '../../ui/Landscape'

/** The address of the picture that the game made of a world; null while it is not known and when there is none. */
export function useWorldIcon(instanceId: string, { folder, icon }: WorldInfo) {
  const path = useNative(icon ? `world-icon:${instanceId}:${folder}` : null, () => call('world_icon', { instanceId, folder }))
  return path.value ? fileSrc(path.value) : null
}

const grassBlock: [string, string][] = [
  ['#6b4a2b', box(0, 0, 16)],
  ['#6a8d3a', box(0, 0, 16, 5)],
  ['#5a7a30', box(0, 5, 16, 2)],
  ['#7da046', box(2, 1, 2) + box(8, 2, 2) + box(12, 1, 2)],
  ['#7a5532', box(3, 9, 2) + box(9, 11, 2)],
  ['#5d3f25', box(6, 13, 2)],
]

/** A world's picture; a block of grass stands in for one that is missing. */
export function WorldIconImage({ source, className = '' }: { source: string | null; className?: string }) {
  const [broken, setBroken] = useState<string | null>(null)
  if (source && source !== broken)
    return (
      <img
        src={source}
        alt=""
        decoding="async"
        onError={() => setBroken(source)}
        className={`object-cover [image-rendering:pixelated] ${className}`}
      />
    )
  return (
    <svg aria-hidden viewBox="0 0 16 16" preserveAspectRatio="xMidYMid slice" shapeRendering="crispEdges" className={className}>
      {grassBlock.map(([color, path]) => (
        <path key={color} fill={color} d={path} />
      ))}
    </svg>
  )
}

/** The picture in front of itself, large and blurred. */
export function WorldBand({ source, size, className }: { source: string | null; size: number; className: string }) {
  return (
    <div className={`relative isolate grid place-items-center overflow-hidden ${className}`}>
      <WorldIconImage source={source} className="absolute inset-0 -z-1 size-full scale-125 opacity-55 blur-lg" />
      <span className="overflow-hidden rounded-lg shadow-lift" style={{ width: size, height: size }}>
        <WorldIconImage source={source} className="size-full" />
      </span>
    </div>
  )
}
