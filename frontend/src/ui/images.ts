import { fileSrc, webSrc } from '../native/files'
import { call, isDesktopShell } from '../native/transport'
import { useFollowing } from './useFollowing'

const isWebAddress = (value: string) => /^https?:\/\//i.test(value)
const isLocalPath = (value: string) => /^\/[^/]+\/./.test(value)

export const isCacheableImage = (value: string) => isWebAddress(value) || isLocalPath(value)
const holdsRaster = (value: string) => /^data:image\/(png|jpeg|gif|webp)[;,]/i.test(value)

/** Where the page gets a picture that a record, a pack or a provider names. */
export function pictureSource(value: string) {
  if (holdsRaster(value)) return value
  return isLocalPath(value) ? fileSrc(value) : webSrc(value)
}

/** Images that the native side was already asked to keep a copy of. */
const cached = new Set<string>()

export function cacheImages(values: string[]) {
  const fresh = [...new Set(values)].filter(value => isCacheableImage(value) && !cached.has(value))
  if (fresh.length === 0 || !isDesktopShell()) return
  fresh.forEach(value => cached.add(value))
  call('cache_images', { values: fresh }).catch(() => {})
}

/**
 * What an `img` needs to show an icon, banner or logo. When its source is gone, the copy that was kept of it shows; null
 * when there is none either, and for no picture.
 */
export function useCachedImage(value: string | null) {
  const [source, setSource] = useFollowing(value && pictureSource(value))
  if (!value || !source) return null
  const findCopy = () => {
    const isCopy = source !== pictureSource(value)
    if (isCopy || !isCacheableImage(value)) return setSource(null)
    call('cached_image', { value }).then(path => setSource(path && fileSrc(path)), () => setSource(null))
  }
  return { src: source, alt: '', onLoad: () => cacheImages([value]), onError: findCopy }
}

/** Where the copy that is kept of a picture can be read, also without a network. */
export async function readableSource(value: string) {
  if (!isWebAddress(value)) return pictureSource(value)
  const find = () => call('cached_image', { value })
  const copy = (await find()) ?? (await call('cache_images', { values: [value] }).then(find))
  return copy && fileSrc(copy)
}
