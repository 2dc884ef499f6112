import type { SavedSkin } from '../../native/records'
import { say } from '../../state/say'
import { showError } from '../../state/ui'

export type Model = 'classic' | 'slim'
export const modelOf = (name: string | undefined): Model => (name === 'slim' ? 'slim' : 'classic')

/** What the editor begins with. */
export interface Seed {
  name: string
  model: Model
  capeId: string | null
  /** The address under which the page shows it. */
  preview: string
  /** null: as it is saved. */
  texture: { data: Uint8Array } | { url: string } | null
}

type Named = Pick<SavedSkin, 'id' | 'name'>

export const isTaken = (name: string, skins: readonly Named[], exceptId?: string) =>
  skins.some(skin => skin.id !== exceptId && skin.name.toLowerCase() === name.toLowerCase())

/** The name, with a number in parentheses if it is taken. */
export function freeName(name: string, skins: readonly Named[], first = 2) {
  if (first === 2 && !isTaken(name, skins)) return name
  let number = first
  while (isTaken(`${name} (${number})`, skins)) number++
  return `${name} (${number})`
}

/** A copy counts on from the original: "Zuri" and "Zuri (4)" both give "Zuri (1)", if that is free. */
export const copyName = (name: string, skins: readonly Named[]) => freeName(name.replace(/\s*\(\d+\)\s*$/, '') || name, skins, 1)

const isPng = ({ name, type }: File) => /\.png$/i.test(name) || type === 'image/png'

/** The game takes 64 × 64 pixels, and 64 × 32 as in its early days. */
function hasSizeOfSkin({ buffer }: Uint8Array<ArrayBuffer>) {
  if (buffer.byteLength < 24) return false
  const png = new DataView(buffer)
  return png.getUint32(16) === 64 && [32, 64].includes(png.getUint32(20))
}

/** Pictures that are no skins are left out, and named. */
export async function seedsOf(files: readonly File[]) {
  const seeds: Seed[] = []
  for (const file of files.filter(isPng)) {
    const data = new Uint8Array(await file.arrayBuffer())
    if (hasSizeOfSkin(data))
      seeds.push({ name: file.name.replace(/\.[^.]*$/, ''), model: 'classic', capeId: null, preview: URL.createObjectURL(file), texture: { data } })
    else showError(say('skin.notASkin', { name: file.name }))
  }
  return seeds
}
