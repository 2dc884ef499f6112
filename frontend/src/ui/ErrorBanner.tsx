import { TriangleAlert, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { clearError, useUi } from '../state/ui'
import { IconButton } from './Button'

/** The page's last error, across the top of the view, and of a dialog when it came up while that was open. */
export function ErrorBanner() {
  const t = useTranslate()
  const error = useUi(ui => ui.error)
  const [earlier] = useState(error)
  if (error === null || error === earlier) return null
  return (
    <div
      key={error.number}
      role="alert"
      className="fade-in flex shrink-0 items-center gap-3 border-b border-danger/35 bg-danger/10 py-1.5 pr-3 pl-5 text-danger"
    >
      <TriangleAlert className="size-4 shrink-0" />
      <span title={error.text} className="selectable mr-auto truncate">
        {error.text}
      </span>
      <IconButton icon={<X />} title={t('common.close')} onClick={clearError} size="sm" />
    </div>
  )
}
