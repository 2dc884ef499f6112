import { LogIn, Play, Settings2, Square } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import type { LaunchProgress, LaunchStage } from '../../native/records'
import { percentage } from '../../state/operations'
import { Button, IconButton } from '../../ui/Button'
import { ProgressBar } from '../../ui/ProgressBar'
import type { PlayViewProps } from './PlayView'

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

/** The big button, and how far a launch has come. */
export function LaunchBlock(props: PlayViewProps) {
  const { busy, progress, canPlay, onCancel, onSignIn, onOpenSettings } = props
  const t = useTranslate()
  const stage = t(progress ? stages[progress.stage] : 'play.preparing')
  return (
    <div className="relative flex flex-wrap-reverse items-center gap-x-5 gap-y-4">
      <div className="flex flex-wrap items-center gap-2">
        <MainButton {...props} stage={stage} />
        {!busy && (
          <IconButton
            icon={<Settings2 />}
            title={t('instances.settings')}
            onClick={onOpenSettings}
            className="size-13! border border-edge bg-ink-850 [&>svg]:size-5!"
          />
        )}
        {!canPlay && (
          <Button icon={<LogIn className="text-accent" />} onClick={onSignIn}>
            {t('play.signInToPlay')}
          </Button>
        )}
      </div>
      {busy && <Progress {...{ stage, progress, onCancel }} />}
    </div>
  )
}

interface ProgressProps {
  stage: string
  progress: LaunchProgress | null
  onCancel: () => void
}

/** As high as the button beside it, so that nothing moves when it comes and goes. */
function Progress({ stage, progress, onCancel }: ProgressProps) {
  const t = useTranslate()
  const percent = percentage(progress ?? undefined)
  return (
    <div className="rise flex h-13 max-w-xl min-w-48 flex-1 flex-col justify-between">
      <p className="truncate leading-4.5 text-fg" title={progress?.message}>
        {progress?.message || stage}
      </p>
      <ProgressBar percent={percent} />
      <p className="flex justify-between text-xs text-muted">
        <button type="button" onClick={onCancel} className="transition-colors hover:text-danger">
          {t('play.cancelDownload')}
        </button>
        {percent !== null && <span className="text-soft tabular-nums">{percent}%</span>}
      </p>
    </div>
  )
}

/** Plays, then says what happens. While the game runs, it offers to stop it once it is pointed at. */
function MainButton(props: PlayViewProps & { stage: string }) {
  const { instance, busy, running, stopping, canPlay, stage, onPlay, onStop } = props
  const t = useTranslate()
  const [offersStop, setOffersStop] = useState(false)
  const point = () => setOffersStop(running)
  const leave = () => setOffersStop(false)
  return (
    <span onPointerMove={point} onPointerLeave={leave} onFocus={point} onBlur={leave}>
      {running ? (
        <Button
          variant={offersStop && !stopping ? 'danger' : 'running'}
          size="xl"
          icon={offersStop ? <Square fill="currentColor" /> : <span className="size-2.5 animate-pulse rounded-full bg-current" />}
          busy={stopping}
          onClick={onStop}
        >
          {t(stopping ? 'sidebar.stopping' : offersStop ? 'play.stopGame' : 'sidebar.gameRunning')}
        </Button>
      ) : (
        <Button
          variant="primary"
          size="xl"
          icon={<Play fill="currentColor" />}
          busy={busy}
          disabled={!canPlay}
          onClick={() => onPlay(instance.auto_join)}
        >
          {busy ? `${stage}…` : t(instance.auto_join ? 'play.playJoin' : 'play.play')}
        </Button>
      )}
    </span>
  )
}
