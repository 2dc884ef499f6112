import { Play, Settings2, Square } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import type { Instance, LauncherSettings, LaunchProgress, LaunchStage, ModpackStatus, QuickPlay } from '../../native/records'
import { percentage } from '../../state/operations'
import { Button, IconButton } from '../../ui/Button'
import { InstanceIcon } from '../../ui/images'
import { ProgressBar } from '../../ui/ProgressBar'
import { loaderLabel } from '../version-picker/loaders'

export interface PlayViewProps {
  instance: Instance
  /** A launch that has not started yet, or a pack operation. */
  busy: boolean
  running: boolean
  progress: LaunchProgress | null
  /** Whether there is an account. */
  canPlay: boolean
  modStatus: ModpackStatus | null
  settings: LauncherSettings
  /** The name of the account that this instance always plays with, where that account exists. */
  overrideAccount: string | null
  onPlay: (quickPlay: QuickPlay | null) => void
  onStop: () => void
  onCancel: () => void
  onSaveInstance: (fields: Partial<Instance>) => void
  onOpenSettings: () => void
}

const stages: Record<LaunchStage, TextKey> = {
  resolving: 'play.stage.resolving',
  checking_updates: 'play.stage.checkingUpdates',
  syncing_modpack: 'play.stage.syncingModpack',
  loading_version: 'play.stage.loadingVersion',
  downloading: 'play.stage.downloading',
  preparing_jvm: 'play.stage.preparingJvm',
  installing_loader: 'play.stage.installingLoader',
  launching: 'play.stage.launching',
  running: 'play.stage.running',
}

export function PlayView(props: PlayViewProps) {
  const { instance, busy, running, progress, canPlay, onPlay, onStop, onCancel, onOpenSettings } = props
  const t = useTranslate()
  const percent = percentage(progress ?? undefined)
  const stage = t(progress ? stages[progress.stage] : 'play.preparing')
  return (
    <section className="flex h-full flex-col p-7">
      <header className="flex items-center gap-4">
        <InstanceIcon value={instance.icon} size={48} />
        <div className="mr-auto min-w-0">
          <h1 className="truncate text-2xl font-semibold tracking-tight text-fg">{instance.name}</h1>
          <p className="text-muted">
            {loaderLabel(instance.loader)} {instance.minecraft_version}
          </p>
        </div>
        <IconButton icon={<Settings2 />} title={t('instances.settings')} onClick={onOpenSettings} />
      </header>
      <div className="mt-auto flex flex-col gap-3">
        {busy && (
          <div className="rise">
            <p className="mb-2 flex gap-2">
              <span className="font-medium text-fg">{stage}</span>
              <span className="mr-auto truncate text-muted">{progress?.message}</span>
              {percent !== null && <span className="text-soft tabular-nums">{percent}%</span>}
            </p>
            <ProgressBar percent={percent} />
          </div>
        )}
        {running ? (
          <Button variant="danger" size="lg" icon={<Square fill="currentColor" />} onClick={onStop}>
            {t('play.stopGame')}
          </Button>
        ) : (
          <Button
            variant="primary"
            size="lg"
            busy={busy}
            icon={<Play fill="currentColor" />}
            disabled={!canPlay}
            onClick={() => onPlay(instance.auto_join)}
          >
            {busy ? `${stage}…` : t('play.play')}
          </Button>
        )}
        {busy && (
          <Button variant="quiet" size="sm" onClick={onCancel}>
            {t('play.cancelDownload')}
          </Button>
        )}
        {!canPlay && <p className="text-center text-xs text-muted">{t('play.signInToPlay')}</p>}
      </div>
    </section>
  )
}
