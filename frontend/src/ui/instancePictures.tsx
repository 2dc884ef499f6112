import { Box, Crown, Gem, Heart, Shield, Star, Sword, Zap, type LucideIcon } from 'lucide-react'
import type { Instance } from '../native/records'
import { useCachedImage } from './images'
import { Landscape } from './Landscape'
import { plainColors, sceneStyle, useInstanceColors } from './sceneColors'

/** The built-in icons of instances. An instance's `icon` names one as "builtin:" and its id. */
export const glyphs: Record<string, LucideIcon> = {
  box: Box,
  gem: Gem,
  sword: Sword,
  heart: Heart,
  star: Star,
  zap: Zap,
  crown: Crown,
  shield: Shield,
}

export const isBuiltinIcon = (value: string | null) => value?.startsWith('builtin:') ?? false

type Pictured = Pick<Instance, 'id' | 'icon' | 'banner'>

/** The landscape of an instance without a banner, always the same and in the colours of the instance's icon. */
export const InstanceLandscape = ({ instance: { id, icon }, ...rest }: { instance: Pictured; className: string; columns?: number; rows?: number; sky?: number }) => (
  <Landscape seed={id} colors={useInstanceColors(id, icon)} {...rest} />
)

/** The wide picture of an instance. */
export function InstanceBanner({ instance, className = '' }: { instance: Pictured; className?: string }) {
  const banner = useCachedImage(instance.banner)
  if (banner) return <img {...banner} className={`object-cover ${className}`} />
  return <InstanceLandscape instance={instance} className={className} />
}

interface InstanceIconProps {
  value: string | null
  size: number
  /** The instance's id: without an icon it has the colour of its landscape. */
  seed?: string
}

export function InstanceIcon({ value, size, seed = '' }: InstanceIconProps) {
  const shape = { width: size, height: size, borderRadius: size / 5 }
  const picture = useCachedImage(isBuiltinIcon(value) ? null : value)
  if (picture) return <img {...picture} className="shrink-0 object-cover" style={shape} />
  const Glyph = glyphs[value?.slice('builtin:'.length) ?? ''] ?? Box
  return (
    <span
      aria-hidden
      className="scene-glyph grid shrink-0 place-items-center border border-current/30 bg-ink-950"
      style={{ ...shape, ...sceneStyle(plainColors(seed, value)) }}
    >
      <Glyph size={size * 0.46} strokeWidth={1.8} />
    </span>
  )
}
