import { Box, Crown, Gem, Heart, Shield, Star, Sword, Zap, type LucideIcon } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { fileSrc } from '../native/files'
import type { Instance } from '../native/records'
import { call, isDesktopShell } from '../native/transport'
import { Landscape } from './Landscape'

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

const isWebAddress = (value: string) => /^https?:\/\//i.test(value)
const isLocalPath = (value: string) => /^\/[^/]+\/./.test(value)

export const isBuiltinIcon = (value: string | null) => value?.startsWith('builtin:') ?? false
export const isCacheableImage = (value: string) => isWebAddress(value) || isLocalPath(value)
export const localFileSource = (value: string) => (isLocalPath(value) ? fileSrc(value) : value)

/** Images that the native side was already asked to keep a copy of. */
const cached = new Set<string>()

export function cacheImages(values: string[]) {
  const fresh = [...new Set(values)].filter(value => isCacheableImage(value) && !cached.has(value))
  if (fresh.length === 0 || !isDesktopShell()) return
  fresh.forEach(value => cached.add(value))
  call('cache_images', { values: fresh }).catch(() => {})
}

/** An icon, banner or logo. When its source is gone, the copy that was kept of it shows. */
export function CachedImage({ value, ...rest }: { value: string } & Omit<ComponentProps<'img'>, 'src'>) {
  const [copies, setCopies] = useState<Record<string, string>>({})
  const copy = copies[value]
  const findCopy = () => {
    if (copy || !isCacheableImage(value)) return
    const use = (path: string | null) => path && setCopies({ [value]: fileSrc(path) })
    call('cached_image', { value }).then(use, () => {})
  }
  return (
    <img
      alt=""
      {...rest}
      src={copy ?? localFileSource(value)}
      onLoad={() => cacheImages([value])}
      onError={findCopy}
    />
  )
}

/** The wide picture of an instance; one without a banner gets a landscape that is always the same. */
export function InstanceBanner({ instance, className = '' }: { instance: Pick<Instance, 'id' | 'banner'>; className?: string }) {
  if (instance.banner) return <CachedImage value={instance.banner} className={`object-cover ${className}`} />
  return <Landscape seed={instance.id} className={className} />
}

interface InstanceIconProps {
  value: string | null
  size: number
  /** Colours a built-in icon; the page's accent when missing. */
  accent?: string | null
}

export function InstanceIcon({ value, size, accent }: InstanceIconProps) {
  const shape = { width: size, height: size, borderRadius: size / 5 }
  if (value && !isBuiltinIcon(value)) return <CachedImage value={value} className="shrink-0 object-cover" style={shape} />
  const Glyph = glyphs[value?.slice('builtin:'.length) ?? ''] ?? Box
  return (
    <span
      aria-hidden
      className="grid shrink-0 place-items-center border border-current/30 bg-ink-950 text-ambrel-400"
      style={{ ...shape, ...(accent && { color: accent }) }}
    >
      <Glyph size={size * 0.46} strokeWidth={1.8} />
    </span>
  )
}
