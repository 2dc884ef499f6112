import { useState } from 'react'
import { avatarUrl } from '../../native/links'
import type { Account } from '../../native/records'

interface Props {
  account: Account
  size: number
  version: number
}

export function AccountAvatar({ account: { username, uuid }, size, version }: Props) {
  const address = `${avatarUrl(uuid, size * 2)}?v=${version}`
  const [failed, setFailed] = useState('')
  const shape = { width: size, height: size, borderRadius: size / 5 }
  if (uuid && failed !== address)
    return (
      <img
        src={address}
        alt=""
        onError={() => setFailed(address)}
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
