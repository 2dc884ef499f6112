import { LogIn, Play, Settings2, Square } from 'lucide-react'
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import type { LaunchProgress, LaunchStage } from '../../native/records'
import { percentage } from '../../state/operations'
import { Button, IconButton } from '../../ui/Button'
import { ProgressBar } from '../../ui/ProgressBar'
import { packWork } from './packState'
import type { PlayViewProps } from './props'

const stages: Record<LaunchStage, TextKey> = {
  resolving: 'play.stage.resolving',
  checking_updates: 'play.stage.checkingUpdates',
  syncing_modpack: 'play.stage.syncingModpack',
  loading_version: 'play.stage.loadingVersion',
  downloading: 'play.stage.downloading',
  preparing_jvm: 'play.stage.preparingJvm',
  installing_loader: 'play.stage.installingLoader',
  awaiting_content: 'play.stage.awaitingContent',
  launching: 'play.stage.launching',
  running: 'play.stage.running',
}

const actions = { install: 'play.install', update: 'play.update', join: 'play.playJoin', play: 'play.play' } as const

/**
 * The big button, and how far a launch has come. What a launch brings comes behind the buttons that are always there, so
 * that nothing moves when it begins and ends.
 */
export function LaunchBlock(props: PlayViewProps) {
  const { instance, packStatus, busy, running, stopping, progress, canPlay, onStop, onCancel, onSignIn, onOpenSettings } = props
  const t = useTranslate()
  return (
    <div className="relative flex h-13 items-center gap-2">
      <MainButton {...props} />
      <IconButton
        icon={<Settings2 />}
        title={t('instances.settings')}
        onClick={onOpenSettings}
        className="size-13! border border-edge bg-ink-850 [&>svg]:size-5!"
      />
      {!canPlay && (
        <Button icon={<LogIn className="text-accent" />} title={t('play.signInToPlay')} onClick={onSignIn} className="min-w-0 shrink!">
          <span className="truncate">{t('play.signInToPlay')}</span>
        </Button>
      )}
      {busy && <Progress progress={progress} first={!instance.share && !packStatus?.installed_version} onCancel={onCancel} />}
      {running && stopping && (
        <div className="rise ml-3 flex h-13 min-w-0 flex-col items-start justify-between">
          <p role="status" className="max-w-full truncate leading-4.5 text-fg">
            {t('play.stoppingGame')}
          </p>
          <Button size="sm" variant="danger" title={t('sidebar.endGame')} onClick={onStop}>
            {t('play.endGame')}
          </Button>
        </div>
      )}
    </div>
  )
}

interface ProgressProps {
  progress: LaunchProgress | null
  /** The instance's pack was never installed. */
  first: boolean
  onCancel: () => void
}

function Progress({ progress, first, onCancel }: ProgressProps) {
  const t = useTranslate()
  const stage = first && progress?.stage === 'syncing_modpack' ? 'play.stage.installingModpack' : progress && stages[progress.stage]
  const percent = percentage(progress ?? undefined)
  return (
    <div className="rise ml-3 flex h-13 max-w-xl min-w-0 flex-1 flex-col justify-between">
      <p className="flex gap-3 leading-4.5" title={progress?.message}>
        <span role="status" className="min-w-0 flex-1 truncate text-fg">
          {t(stage ?? 'play.preparing')}
        </span>
        {percent !== null && <span className="text-soft tabular-nums">{percent}%</span>}
      </p>
      <ProgressBar percent={percent} />
      <button type="button" onClick={onCancel} className="self-start text-xs text-muted transition-colors hover:text-danger">
        {t('play.cancelDownload')}
      </button>
    </div>
  )
}

/** Plays, then says what happens. While the game runs, it offers to stop it: to who comes there with the pointer, or presses. */
function MainButton(props: PlayViewProps) {
  const { instance, packStatus, busy, running, stopping, canPlay, onPlay, onStop } = props
  const t = useTranslate()
  const [offersStop, setOffersStop] = useState(false)
  const offer = () => flushSync(() => setOffersStop(running)) // who comes and clicks at once stops it, too
  const leave = () => setOffersStop(false)
  return (
    <span onPointerEnter={offer} onPointerLeave={leave} onFocus={offer} onBlur={leave}>
      {running ? (
        <Button
          variant={offersStop && !stopping ? 'danger' : 'running'}
          size="xl"
          icon={offersStop ? <Square fill="currentColor" /> : <span className="size-2.5 animate-pulse rounded-full bg-current" />}
          busy={stopping}
          onClick={offersStop ? onStop : offer}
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
          onClick={() => {
            leave() // the pointer may have stopped the last game, and still be there
            onPlay(instance.auto_join)
          }}
        >
          {busy ? `${t('play.preparing')}…` : t(actions[packWork(instance, packStatus) ?? (instance.auto_join ? 'join' : 'play')])}
        </Button>
      )}
    </span>
  )
}
