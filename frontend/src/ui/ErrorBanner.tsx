import { ChevronDown, TriangleAlert, X } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import { explain } from '../i18n/explain'
import { useTranslate } from '../i18n/TranslationScope'
import type { Failure } from '../native/errors'
import { clearError, errorSeen, holdErrors, useUi } from '../state/ui'
import { IconButton } from './Button'
import { CopyButton } from './CopyButton'
import { LinkedText } from './LinkedText'

/** The page's last error, across the top of the view where it came up. */
export function ErrorBanner({ place }: { place: string }) {
  const error = useUi(ui => ui.error)
  if (error?.place !== place) return null
  return <Banner key={error.number} error={error} />
}

/** The same for what covers the view, a dialog for example: errors come up here while it is open, and go with it. */
export function DialogErrors({ closing = false }: { closing?: boolean }) {
  const id = useId()
  useEffect(() => (closing ? undefined : holdErrors(id)), [closing, id])
  return <ErrorBanner place={id} />
}

/**
 * What the player can make of it, or else one line of it. It lies over the margin below, and over that of a header
 * above, since it may come while they press something there. Once they unfold the whole text it has a place of its own.
 */
function Banner({ error }: { error: Failure & { number: number } }) {
  const t = useTranslate()
  useEffect(() => errorSeen(error.number), [error])
  const [open, setOpen] = useState(false)
  const explanation = explain(error)
  return (
    <div className={`relative z-10 shrink-0 [header+&]:-top-2.5 ${open ? '' : 'h-0'}`}>
      <div
        role="alert"
        className="fade-in flex items-start gap-1 border-b border-danger/35 bg-[color-mix(in_oklab,var(--color-danger)_14%,var(--color-ink-900))] pr-3 pl-5 text-xs text-danger"
      >
        <TriangleAlert className="mt-0.5 mr-2 size-4 shrink-0" />
        <p
          onClick={() => setOpen(true)}
          className={`selectable mr-auto min-w-0 py-0.5 pr-2 first-letter:uppercase ${open ? 'menu-scroll max-h-40 overflow-y-auto wrap-anywhere whitespace-pre-line' : explanation ? 'cursor-pointer' : 'cursor-pointer truncate'}`}
        >
          {explanation && <strong className={`font-medium ${open ? 'block' : ''}`}>{t(explanation)}</strong>}
          {(open || !explanation) && (
            <span className={explanation && 'text-soft'}>
              <LinkedText text={error.message} />
            </span>
          )}
        </p>
        {open && <CopyButton size="sm" text={() => error.message} />}
        <IconButton
          icon={<ChevronDown className={`transition-transform ${open ? 'rotate-180' : ''}`} />}
          title={t(open ? 'page.error.showLess' : 'page.error.showAll')}
          onClick={() => setOpen(!open)}
          size="sm"
          className="h-5!"
        />
        <IconButton icon={<X />} title={t('common.close')} onClick={clearError} size="sm" className="h-5!" />
      </div>
    </div>
  )
}
