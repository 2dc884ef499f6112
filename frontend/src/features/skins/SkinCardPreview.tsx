import { ImageOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Spinner } from '../../ui/Button'
import { useNear } from '../../ui/useNear'
import { keyOf, knownSnapshot, takeSnapshot, type Look } from './snapshots'

// Each half of the turn has its picture, which changes when the player is seen from the side.
const side = 'absolute inset-y-0 left-1/2 h-full max-w-none -translate-x-1/2 transition-[rotate,transform,visibility] [transition-delay:0s,0s,0.25s] [transition-duration:0.5s,0.5s,0s]'

/** The player from the front; the card that is pointed at shows the back. */
export function SkinCardPreview({ skin, model, cape }: Look) {
  const [place, near] = useNear<HTMLSpanElement>(false)
  const key = keyOf({ skin, model, cape })
  const [done, setDone] = useState('') // the key of the last picture that was taken or failed
  const snapshot = knownSnapshot({ skin, model, cape })
  useEffect(() => {
    const look = { skin, model, cape }
    if (!near || knownSnapshot(look)) return
    let wanted = true
    const finish = () => wanted && setDone(keyOf(look))
    takeSnapshot(look, () => wanted).then(finish, finish)
    return () => void (wanted = false)
  }, [near, skin, model, cape])
  return (
    <span ref={place} className="absolute inset-0 perspective-distant">
      {snapshot ? (
        <>
          <img src={snapshot.front} alt="" className={`${side} group-hover/card:invisible group-hover/card:rotate-y-180`} />
          <img src={snapshot.back} alt="" className={`${side} invisible -rotate-y-180 group-hover/card:visible group-hover/card:rotate-y-0`} />
        </>
      ) : (
        <span className="absolute inset-0 grid place-items-center text-muted">
          {done === key ? <ImageOff className="size-6" /> : <Spinner className="size-5" />}
        </span>
      )}
    </span>
  )
}
