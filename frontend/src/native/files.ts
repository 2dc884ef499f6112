import { call } from './transport'

/** The address under which the page shows an image that lies on this machine. */
export const fileSrc = (path: string) => '/local' + path.split('/').map(encodeURIComponent).join('/')

/** The address under which the page shows a picture of the web. The launcher fetches it, and refuses what could hang the page. */
export const webSrc = (address: string) => '/web/' + encodeURIComponent(address)

const pickFile = (filterName: string, extensions: string[]) => call('pick_path', { folder: false, filterName, extensions })

export const pickModpackFile = () => pickFile('Modpack', ['mrpack', 'zip'])
export const pickPackwizZip = () => pickFile('packwiz pack', ['zip'])
/** Blocked files of packs may be resource packs and shaders, too. */
export const pickManualFile = () => pickFile('Mods', ['jar', 'zip'])
export const pickBrandingImage = () => pickFile('Image', ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp'])
export const pickFolder = () => call('pick_path', { folder: true })

export function formatBytes(bytes: number | null | undefined) {
  if (!bytes || bytes < 1) return '0 B'
  const units = ['B', 'KB', 'MB', 'GB', 'TB']
  const unit = Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), 4)
  return `${(bytes / 1024 ** unit).toFixed(unit === 0 ? 0 : 1)} ${units[unit]}`
}
