import { useEffect, useState } from 'react'

export interface CatalogueSkin {
  name: string
  texture: string
  model: string
}
interface Section {
  header: string
  skins: CatalogueSkin[]
}

/** Worn by whoever has no skin of their own. */
export const defaultSkin = '/skins/steve.png'

/** The skins that come with the launcher. */
export function useCatalogue() {
  const [sections, setSections] = useState<Section[]>([])
  useEffect(() => {
    const read = async () => setSections((await (await fetch('/skins/blueprints.json')).json()).sections)
    read().catch(() => {})
  }, [])
  return sections
}

export const textureOf = async ({ texture }: CatalogueSkin) =>
  /^https?:/i.test(texture) ? { url: texture } : { data: new Uint8Array(await (await fetch(texture)).arrayBuffer()) }
