import type { SavedSkin } from '../../native/records'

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

export async function seedOf(file: File): Promise<Seed> {
  const data = new Uint8Array(await file.arrayBuffer())
  return { name: file.name.replace(/\.[^.]*$/, ''), model: 'classic', capeId: null, preview: URL.createObjectURL(file), texture: { data } }
}

export const seedsOf = (files: readonly File[]) => Promise.all(files.filter(isPng).map(seedOf))
