import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pictureSource } from '../../ui/images'
import { Lightbox } from '../../ui/Lightbox'

interface Picture {
  url: string
  title: string | null
}

/** One large picture, and the others below it in a row. A press on the large one shows it as large as the window. */
export function Gallery({ pictures: all }: { pictures: Picture[] }) {
  const t = useTranslate()
  const [at, setAt] = useState(0)
  const [enlarged, setEnlarged] = useState(false)
  const [broken, setBroken] = useState<string[]>([])
  const pictures = all.filter(({ url }) => !broken.includes(url))
  const drop = (url: string) => setBroken(known => [...known, url])
  const picture = pictures[at] ?? pictures[0]
  if (!picture) return null
  const name = (one: Picture, index: number) => one.title || t('browse.picture', { number: index + 1 })
  return (
    <section aria-label={t('browse.gallery')} className="mb-6">
      <button
        type="button"
        aria-label={name(picture, at)}
        onClick={() => setEnlarged(true)}
        className="block h-[clamp(180px,38vh,340px)] w-full cursor-zoom-in overflow-hidden rounded-card border border-edge bg-ink-950"
      >
        <img key={picture.url} src={pictureSource(picture.url)} alt="" onError={() => drop(picture.url)} className="fade-in size-full object-cover" />
      </button>
      {pictures.length > 1 && (
        <div className="menu-scroll mt-2 flex gap-2 overflow-x-auto pb-1">
          {pictures.map((one, index) => (
            <button
              key={one.url}
              type="button"
              title={name(one, index)}
              aria-label={name(one, index)}
              aria-current={index === at}
              onClick={() => setAt(index)}
              className="h-16 w-28 shrink-0 overflow-hidden rounded-control border-2 border-transparent bg-ink-950 opacity-65 transition-opacity hover:opacity-100 aria-current:border-ambrel-500 aria-current:opacity-100"
            >
              <img src={pictureSource(one.url)} alt="" loading="lazy" decoding="async" onError={() => drop(one.url)} className="size-full object-cover" />
            </button>
          ))}
        </div>
      )}
      {enlarged && (
        <Lightbox
          label={picture.title ?? t('browse.gallery')}
          onStep={pictures.length > 1 ? step => setAt((at + step + pictures.length) % pictures.length) : undefined}
          onClose={() => setEnlarged(false)}
        >
          <img src={pictureSource(picture.url)} alt="" className="max-h-full max-w-full rounded-card object-contain" />
          {picture.title && (
            <p className="absolute bottom-2 rounded-full bg-black/60 px-3 py-1 text-xs text-white">{picture.title}</p>
          )}
        </Lightbox>
      )}
    </section>
  )
}
