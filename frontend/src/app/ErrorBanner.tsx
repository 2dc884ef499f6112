import { TriangleAlert, X } from 'lucide-react'
import { useTranslate } from '../i18n/TranslationScope'
import { clearError, useUi } from '../state/ui'
import { IconButton } from '../ui/Button'

export function ErrorBanner() {
  const t = useTranslate()
  const text = useUi(ui => ui.banner)
  if (text === null) return null
  return (
    <div
      key={text}
      role="alert"
      className="rise mx-7 mt-5 -mb-1 flex shrink-0 items-center gap-3 rounded-[10px] border border-danger/35 bg-danger/10 py-1.5 pr-1.5 pl-3.5 text-danger"
    >
      <TriangleAlert className="size-4 shrink-0" />
      <span title={text} className="selectable mr-auto truncate">
        {text}
      </span>
      <IconButton icon={<X />} title={t('common.close')} onClick={clearError} size="sm" />
    </div>
  )
}
