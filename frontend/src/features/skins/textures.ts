import { fileSrc } from '../../native/files'
import { call, isDesktopShell } from '../../native/transport'

const pictures = new Map<string, Promise<HTMLImageElement>>()

/** The picture of a skin or cape, ready to be drawn. It is kept for as long as the page lives. */
export function loadTexture(address: string) {
  const known = pictures.get(address)
  if (known) return known
  const picture = load(address)
  pictures.set(address, picture)
  picture.catch(() => pictures.delete(address))
  return picture
}

async function load(address: string) {
  const picture = new Image()
  picture.src = await ownAddress(address)
  await picture.decode()
  return picture
}

/** A canvas gives away nothing of another server's pictures, so the launcher's copy stands in for them. */
async function ownAddress(address: string) {
  if (!/^https?:/i.test(address) || !isDesktopShell()) return address
  await call('cache_images', { values: [address] })
  const copy = await call('cached_image', { value: address })
  if (copy === null) throw new Error(`no picture at ${address}`)
  return fileSrc(copy)
}
