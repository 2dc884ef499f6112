import type { Commands } from '../src/native/commands'
import type { SavedSkin } from '../src/native/records'

const cape = (id: string, name: string, colors: [string, string]) => {
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="32"><path d="M0 0h22v17H0z" fill="${colors[0]}"/><path d="M1 3h10v2H1zM4 8h4v5H4zM12 3h10v2H12z" fill="${colors[1]}"/></svg>`
  return { id, name, url: `data:image/svg+xml,${encodeURIComponent(picture)}`, active: false }
}
const capes = [cape('c1', 'Traveller', ['#a8323e', '#f2c14e']), cape('c2', 'Harbour', ['#24527a', '#dfeef7'])]
const names = ['Zuri', 'Efe', 'Noor', 'Sunny', 'Alex', 'Kai', 'Makena', 'Ari', 'Steve']

/** Skins of a player who has so many. */
export function skinCommands(count: number, signedIn: boolean): { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown } {
  let selected: string | null = signedIn && count > 0 ? 's0' : null
  let skins: SavedSkin[] = Array.from({ length: count }, (_, i) => ({
    id: `s${i}`,
    name: `${names[i % 9]}${i < 9 ? '' : ` ${Math.floor(i / 9) + 1}`}`,
    file: `/skins/${names[i % 9]!.toLowerCase()}.png`,
    model: i % 9 === 2 || i % 9 === 8 ? 'classic' : 'slim',
    cape_id: i % 3 === 0 ? capes[Math.floor(i / 3) % 2]!.id : null,
  }))
  const add = (skin: Omit<SavedSkin, 'id'>) => {
    skins = [{ ...skin, id: `n${Date.now()}` }, ...skins]
    return skins[0]
  }
  return {
    seed_current_skin: () => ({ skins, selected }),
    skin_profile: () => {
      if (!signedIn) throw 'authentication failed: Skins require a Microsoft account'
      return { id: '', name: 'PlayerOne', skin_url: '/skins/zuri.png', model: 'slim', capes }
    },
    create_preset: ({ name, model, capeId }) => add({ name, model, cape_id: capeId ?? null, file: '/skins/steve.png' }),
    update_preset: ({ skinId, name, model, capeId }) => {
      skins = skins.map(skin => (skin.id === skinId ? { ...skin, name, model, cape_id: capeId ?? null } : skin))
      return skins.find(skin => skin.id === skinId)
    },
    duplicate_skin: ({ skinId, name }) => add({ ...skins.find(skin => skin.id === skinId)!, name }),
    delete_skin: ({ skinId }) => void (skins = skins.filter(skin => skin.id !== skinId)),
    apply_saved_skin: ({ skinId }) => void (selected = skinId),
    export_skin: ({ name }) => `/home/player/Downloads/${name}.png`,
  }
}
