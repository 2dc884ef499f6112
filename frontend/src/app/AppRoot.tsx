import { Fragment, useEffect, useLayoutEffect } from 'react'
import { AccountSwitcher } from '../features/accounts/AccountSwitcher'
import { TabIntro } from '../features/onboarding/TabIntro'
import { TranslationScope } from '../i18n/TranslationScope'
import { defaultInstanceId, findInstance, flushInstances, selectInstance, useInstances } from '../state/instances'
import { dismissCard, useCard } from '../state/introductions'
import { cancelOperation, percentage, stopGame, useOperations } from '../state/operations'
import { say } from '../state/say'
import { flushSettings, useSettings } from '../state/settings'
import { hideToast, removeToast, upsertProgressToast } from '../state/toasts'
import { leaveView, openInstanceSettings, showView, useUi, type ViewId } from '../state/ui'
import { applyAccent } from '../theme/accent'
import { applyLook, rememberLook } from '../theme/themes'
import { ErrorBanner } from '../ui/ErrorBanner'
import { ErrorBoundary } from '../ui/ErrorBoundary'
import { cacheImages } from '../ui/images'
import { addToStack, escapeLayer } from '../ui/layers'
import { DialogHost, openAccounts, openLog, usePlayer } from './dialogs'
import { intros } from './intros'
import { LatestVersion, openAbout } from './launcherDialogs'
import { Onboarding } from './onboarding'
import { expectPalette, openPalette, togglePalette } from './palette'
import { Sidebar } from './Sidebar'
import { TitleBar } from './TitleBar'
import { ToastStack } from './ToastStack'
import { TooltipLayer } from './TooltipLayer'
import { needsInstance, viewTable } from './viewTable'

export function AppRoot() {
  const settings = useSettings(state => state.settings)
  useLook()
  useViewGuard()
  useLayoutEffect(() => {
    const save = () => void Promise.all([flushSettings(), flushInstances()])
    addEventListener('pagehide', save)
    addEventListener('keydown', pressGlobalKey)
    return () => {
      removeEventListener('pagehide', save)
      removeEventListener('keydown', pressGlobalKey)
    }
  }, [])

  return (
    <TranslationScope locale={settings?.locale ?? 'en'} pseudo={settings?.pseudo_localize ?? false}>
      <div className="flex h-full flex-col">
        <TitleBar />
        <div ref={putBelowDialogs} className="flex min-h-0 flex-1">
          <Navigation />
          <main className="mr-2 mb-2 flex min-w-0 flex-1 flex-col overflow-hidden rounded-2xl border border-edge bg-ink-900">
            <LatestVersion />
            <CurrentView />
          </main>
        </div>
      </div>
      <ProgressToasts />
      <ImageCache />
      <Onboarding />
      <DialogHost />
      <ToastStack />
      <TooltipLayer />
    </TranslationScope>
  )
}

/** Once: a new function with each drawing would put the frame on top of what is open. */
const putBelowDialogs = (element: HTMLElement | null) => (element ? addToStack(element) : undefined)

function Navigation() {
  const view = useUi(ui => ui.view)
  const loaded = useSettings(state => state.settings !== null)
  const { instances, selectedId } = useInstances()
  const running = useOperations(state => state.running)
  const stopped = useOperations(state => state.stopped)
  const player = usePlayer()
  const selected = instances.find(instance => instance.id === selectedId)
  const games = [...running].map(id => ({
    id,
    name: instances.find(instance => instance.id === id)?.name ?? id,
    stopping: stopped.has(id),
  }))
  return (
    <Sidebar
      view={view}
      onChange={showView}
      games={games}
      onStop={stopGame}
      onViewLog={openLog}
      onViewLastLog={() => selected && openLog(selected.id)}
      activeName={loaded ? (selected?.name ?? null) : '\u00a0'} // its place is kept: who clicks early hits what they aim at
      activeRuns={selected !== undefined && running.has(selected.id)}
      onShowAbout={openAbout}
      onOpenPalette={openPalette}
      onActiveClick={() => selected && openInstanceSettings(selected.id)}
      footer={<AccountSwitcher {...player} onOpen={openAccounts} />}
    />
  )
}

function CurrentView() {
  const view = useUi(ui => ui.view)
  const loaded = useSettings(state => state.settings !== null)
  const { component: View } = viewTable.find(row => row.id === view)!
  return (
    <Fragment key={view}>
      {loaded && <Introduction view={view} />}
      <ErrorBanner place={view} />
      <div className="view-anim min-h-0 flex-1">
        <ErrorBoundary>{loaded && <View />}</ErrorBoundary>
      </div>
    </Fragment>
  )
}

/** An instance shows what the words are about; before there is one, views lead to it. */
function Introduction({ view }: { view: ViewId }) {
  const intro = intros[view]
  const shows = useCard(view)
  const hasInstance = useInstances(state => state.selectedId !== null)
  return shows && hasInstance && intro && <TabIntro intro={intro} onClose={() => dismissCard(view)} />
}

/** Leaves a view whose instance is gone, and an instance that is no longer shown. */
function useViewGuard() {
  const view = useUi(ui => ui.view)
  const loaded = useSettings(state => state.settings !== null)
  const showFeatured = useSettings(state => state.settings?.show_featured ?? true)
  const settingsId = useUi(ui => (ui.view === 'instance-settings' ? ui.settingsInstanceId : null))
  const hasInstance = useInstances(({ instances, selectedId }) => instances.some(({ id }) => id === (settingsId ?? selectedId)))
  useEffect(() => {
    if (loaded && !hasInstance && needsInstance(view)) leaveView()
  }, [loaded, hasInstance, view])
  useEffect(() => {
    const { selectedId } = useInstances.getState()
    if (!showFeatured && findInstance(selectedId)?.featured) selectInstance(defaultInstanceId())
  }, [showFeatured])
}

const progressToast = (id: string) => `download:${id}`

/** Reports on pack operations that the view does not show itself. */
function ProgressToasts() {
  const view = useUi(ui => ui.view)
  const selectedId = useInstances(state => state.selectedId)
  const { maintaining, progress } = useOperations()
  useEffect(() => {
    for (const id of maintaining) {
      const report = progress[id]
      const message = findInstance(id)?.name ?? report?.message ?? say('page.installingModpack')
      if (view === 'play' && id === selectedId) hideToast(progressToast(id))
      else upsertProgressToast(progressToast(id), message, percentage(report), () => void cancelOperation(id), true)
    }
    return () => {
      const now = useOperations.getState().maintaining
      for (const id of maintaining) if (!now.has(id)) removeToast(progressToast(id)) // however it ended
    }
  }, [view, selectedId, maintaining, progress])
  return null
}

function useLook() {
  const settings = useSettings(state => state.settings)
  const theme = settings?.theme || 'system'
  const reduceMotion = settings?.reduce_motion ?? false
  const highContrast = settings?.high_contrast ?? false
  const accent = settings?.accent_color
  const loaded = settings !== null
  useEffect(() => {
    if (!loaded) return // the last start's look shows: see main.tsx
    const look = { theme, reduceMotion, highContrast, accent }
    rememberLook(look)
    applyAccent(accent)
    return applyLook(look)
  }, [loaded, theme, reduceMotion, highContrast, accent])
}

/** Keeps copies of the instances' pictures, for when their sources are gone. */
function ImageCache() {
  const instances = useInstances(state => state.instances)
  useEffect(() => {
    cacheImages(instances.flatMap(({ icon, banner, logo }) => [icon, banner, logo]).filter(value => value !== null))
  }, [instances])
  return null
}

/** The page's only listener for Escape: what lies on top goes first, then the play view. */
function pressGlobalKey(event: KeyboardEvent) {
  if (event.key === 'Control' || event.key === 'Meta') expectPalette()
  if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k') {
    event.preventDefault()
    togglePalette()
  }
  if (event.key === 'Escape' && !escapeLayer() && useUi.getState().view === 'play') showView('instances')
}
