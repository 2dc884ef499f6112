import { useState } from 'react'
import { webSrc } from '../../native/files'
import { avatarUrl } from '../../native/links'
import type { Account } from '../../native/records'
import { useAccounts } from '../../state/accounts'

/** The player's face: from the account's own skin, else from the avatar service, else the name's first letter. */
export function AccountAvatar({ account: { id, username, uuid }, size }: { account: Account; size: number }) {
  const texture = useAccounts(state => state.faceTextures[id])
  const version = useAccounts(state => state.avatarVersion)
  const address = `${avatarUrl(uuid, size * 2)}?v=${version}`
  const [failed, setFailed] = useState<string[]>([])
  const shape = { width: size, height: size, borderRadius: size / 5 }

  const fail = (address: string) => () => setFailed([...failed, address])

  if (texture && !failed.includes(texture)) return <SkinFace texture={texture} size={size} onError={fail(texture)} />
  if (uuid && !failed.includes(address))
    return (
      <img
        src={webSrc(address)}
        alt=""
        onError={fail(address)}
        className="pixelated shrink-0"
        style={shape}
      />
    )
  const hue = [...username].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 360, 0)
  return (
    <span
      aria-hidden
      className="grid shrink-0 place-items-center font-bold text-white/90"
      style={{ ...shape, background: `hsl(${hue} 45% 45%)`, fontSize: size * 0.45 }}
    >
      {[...username][0]?.toUpperCase()}
    </span>
  )
}

/** A skin's texture is eight faces wide. The face is the second one of its second row, what covers it the sixth. */
function SkinFace({ texture, size, onError }: { texture: string; size: number; onError: () => void }) {
  const source = /^https?:/i.test(texture) ? webSrc(texture) : texture
  const layer = (column: number) => `url("${source.replace(/["\\\n]/g, encodeURIComponent)}") ${-column * size}px ${-size}px / ${size * 8}px`
  return (
    <span
      aria-hidden
      className="pixelated shrink-0"
      style={{ width: size, height: size, borderRadius: size / 5, background: `${layer(5)}, ${layer(1)}` }}
    >
      <img hidden src={source} alt="" onError={onError} /> {/* a background does not tell that it failed */}
    </span>
  )
}
