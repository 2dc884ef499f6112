import { TriangleAlert, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { recall, remember } from '../../state/remember'
import { IconButton } from '../../ui/Button'
import { findDuplicates } from './content'

/** Until the user has seen these ones; others show again. It stands below the list, whose rows stay where they are. */
export function DuplicateWarning({ instanceId, mods }: { instanceId: string; mods: readonly InstalledMod[] }) {
  const t = useTranslate()
  const key = `xqv:dupDismissed:${instanceId}`
  const [dismissed, setDismissed] = useState(() => recall(key))
  const groups = useMemo(() => findDuplicates(mods), [mods])
  const signature = groups.map(names => names.join('|')).join(';')
  if (groups.length === 0 || signature === dismissed) return null
  const dismiss = () => {
    setDismissed(signature)
    remember(key, signature)
  }
  return (
    <section role="alert" className="reveal-down mx-7 mt-3 mb-4 flex shrink-0 gap-2.5 rounded-card border border-warn/35 bg-warn/8 py-2 pr-2 pl-3.5 text-xs">
      <TriangleAlert className="mt-1.5 size-4 shrink-0 text-warn" />
      <div className="menu-scroll mr-auto max-h-18 min-w-0 overflow-y-auto py-1.5">
        <p className="font-medium text-warn">{t('mods.dupDetected')}</p>
        {groups.map(names => (
          <p key={names.join('|')} className="text-soft">
            {names.join('  ·  ')}
          </p>
        ))}
      </div>
      <IconButton icon={<X />} title={t('mods.dismiss')} size="sm" onClick={dismiss} />
    </section>
  )
}
