import { Coffee, FolderOpen, Trash2 } from 'lucide-react'
import { useTranslate } from '../i18n/TranslationScope'
import type { JavaInstall } from '../native/records'
import { call } from '../native/transport'
import { pushToast } from '../state/toasts'
import { showError } from '../state/ui'
import { IconButton } from './Button'

/** The Java runtimes that the launcher has downloaded. */
export function RuntimeList({ runtimes, onChanged }: { runtimes: JavaInstall[]; onChanged: () => Promise<void> }) {
  const t = useTranslate()
  const remove = async (path: string) => {
    try {
      await call('delete_java_runtime', { path })
      pushToast(t('instanceSettings.java.runtimeDeleted'))
    } catch (error) {
      showError(error)
    }
    await onChanged()
  }
  const whenPointedAt = 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100'
  return (
    <ul className="flex flex-col gap-1">
      {runtimes.map(({ path, label, version }) => (
        <li key={path} className="group flex h-8 items-center gap-2 rounded-control bg-fg/4 pr-0.5 pl-2.5">
          <Coffee className="size-3.5 shrink-0 text-muted" />
          <span className="truncate text-xs text-soft">{label}</span>
          <span className="mr-auto truncate text-2xs text-muted tabular-nums">{version}</span>
          <IconButton
            icon={<FolderOpen />}
            title={t('instanceSettings.java.openFolder')}
            size="sm"
            onClick={() => void call('reveal_path', { path }).catch(showError)}
            className={whenPointedAt}
          />
          <IconButton
            icon={<Trash2 />}
            title={t('instanceSettings.java.uninstall')}
            size="sm"
            danger
            onClick={() => void remove(path)}
            className={whenPointedAt}
          />
        </li>
      ))}
    </ul>
  )
}
