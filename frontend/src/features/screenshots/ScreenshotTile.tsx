import { ImageOff, Trash2 } from 'lucide-react'
import { memo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Screenshot } from '../../native/records'
import { IconButton, StarButton } from '../../ui/Button'
import { OnPicture } from '../../ui/OnPicture'
import { useThumbnail } from './thumbnails'
import type { ScreenshotActions } from './useScreenshotActions'

/** Made once: that takes longer than all the rest of a tile. */
const dates = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })
export const formatDate = (time: number) => (time ? dates.format(time) : '')

export const ScreenshotTile = memo(function ScreenshotTile({ screenshot, actions }: { screenshot: Screenshot; actions: ScreenshotActions }) {
  const t = useTranslate()
  const thumbnail = useThumbnail(screenshot.path)
  const [loaded, setLoaded] = useState(false)
  return (
    <div className="relative h-full bg-ink-950">
      {thumbnail === 'failed' ? (
        <span className="grid h-full place-items-center text-muted">
          <ImageOff className="size-7" />
        </span>
      ) : (
        !loaded && <div className="skeleton absolute inset-0 rounded-none!" />
      )}
      {typeof thumbnail === 'object' && (
        <img
          src={thumbnail.source}
          alt={screenshot.name}
          decoding="async"
          onLoad={() => setLoaded(true)}
          className="relative size-full object-cover"
        />
      )}
      <p className="pointer-events-none absolute inset-x-0 bottom-0 bg-linear-to-t from-black/80 to-transparent px-3 pt-6 pb-2 text-2xs text-white tabular-nums opacity-0 transition-opacity group-focus-within/cell:opacity-100 group-hover/cell:opacity-100">
        {formatDate(screenshot.modified)}
      </p>
      <OnPicture always={screenshot.starred} className="left-1.5">
        <StarButton starred={screenshot.starred} onClick={() => actions.star(screenshot)} />
      </OnPicture>
      <OnPicture className="right-1.5">
        <IconButton icon={<Trash2 />} title={t('common.delete')} size="sm" danger onClick={() => actions.remove(screenshot)} />
      </OnPicture>
    </div>
  )
})
