import { ScrollText, Search, Square, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import type { ViewId } from '../state/ui'
import { Button, IconButton, Spinner } from '../ui/Button'
import { BrandLogo, KeyCap } from '../ui/layout'
import { viewTable } from './viewTable'

export interface Game {
  id: string
  name: string
  /** Whether it was told to stop, which may take some seconds. */
  stopping: boolean
}

interface SidebarProps {
  view: ViewId
  onChange: (view: ViewId) => void
  /** The games that run, in the order in which they started. */
  games: Game[]
  onStop: (id: string) => void
  onViewLog: (id: string) => void
  /** Opens the log of the active instance's last game. */
  onViewLastLog: () => void
  /** Null when there is no instance. */
  activeName: string | null
  activeRuns: boolean
  onActiveClick: () => void
  onShowAbout: () => void
  onOpenPalette: () => void
  footer: ReactNode
}

export function Sidebar(props: SidebarProps) {
  const { view, onChange, games, onViewLastLog, activeName, activeRuns, onActiveClick, onShowAbout, onOpenPalette, footer } = props
  const t = useTranslate()
  const hasInstance = activeName !== null
  return (
    <nav className="flex w-52 shrink-0 flex-col gap-3 px-3 pt-2 pb-3">
      <button
        type="button"
        title={t('sidebar.about')}
        onClick={onShowAbout}
        className="group flex h-11 items-center gap-2.5 rounded-control px-2 text-left"
      >
        <span className="transition-transform duration-200 group-hover:scale-108">
          <BrandLogo size={30} />
        </span>
        <span>
          <span className="block font-brand text-[22px] leading-5 font-bold text-fg">Vornick</span>
          <span className="block text-2xs text-muted">{t('sidebar.brandSub')}</span>
        </span>
      </button>

      {hasInstance && (
        <button
          type="button"
          title={t('sidebar.openInstanceSettings')}
          onClick={onActiveClick}
          className="rounded-[10px] border border-edge bg-ink-900 px-3 py-2 text-left transition-colors hover:bg-ink-800"
        >
          <span className="block text-2xs text-muted">{t('sidebar.instanceLabel')}</span>
          <span className={`block truncate font-medium ${activeRuns ? 'text-patina-400' : 'text-fg'}`}>{activeName}</span>
        </button>
      )}

      <ul className="menu-scroll -m-1 flex min-h-0 flex-col gap-0.5 overflow-y-auto p-1 [@media(height<700px)]:gap-0">
        {viewTable.map(({ id, entry, needsInstance }) => {
          if (!entry) return null
          const active = id === view || (id === 'instances' && view === 'instance-settings')
          const disabled = needsInstance && !hasInstance
          return (
            <li key={id}>
              <button
                type="button"
                aria-current={active ? 'page' : undefined}
                aria-disabled={disabled}
                title={disabled ? t('sidebar.selectInstanceFirst') : undefined}
                onClick={() => disabled || onChange(id)}
                className="group relative flex h-9 w-full [@media(height<700px)]:h-8 items-center gap-3 rounded-control px-3 text-muted transition-colors not-aria-disabled:hover:bg-fg/5 not-aria-disabled:hover:text-fg aria-disabled:opacity-45 aria-[current]:bg-fg/8 aria-[current]:font-medium aria-[current]:text-fg"
              >
                <span className="absolute left-0 h-4 w-[3px] scale-y-0 rounded-full bg-ambrel-500 transition-transform duration-200 ease-out-soft group-aria-[current]:scale-y-100" />
                <entry.icon className="size-4 group-aria-[current]:text-accent" />
                {t(entry.label)}
              </button>
            </li>
          )
        })}
      </ul>

      <div className="mt-auto flex shrink-0 flex-col gap-2">
        {games.length > 0 ? (
          <RunningGames {...props} />
        ) : (
          hasInstance && (
            <Button
              variant="quiet"
              icon={<ScrollText />}
              title={t('sidebar.viewPrevLog')}
              onClick={onViewLastLog}
              className="justify-start! px-3! font-normal!"
            >
              {t('sidebar.viewLastLog')}
            </Button>
          )
        )}
        <button
          type="button"
          title={t('sidebar.openPalette')}
          onClick={onOpenPalette}
          className="flex h-8 items-center gap-2.5 rounded-control border border-edge bg-ink-900 px-3 text-muted transition-colors hover:bg-ink-800 hover:text-fg"
        >
          <Search className="size-4" />
          <span className="mr-auto">{t('sidebar.searchPlaceholder')}</span>
          <KeyCap>Ctrl K</KeyCap>
        </button>
        {footer}
      </div>
    </nav>
  )
}

/** One game has a card with buttons; several share it, with a line for each. One that is stopping can be ended at once. */
function RunningGames({ games, onStop, onViewLog }: Pick<SidebarProps, 'games' | 'onStop' | 'onViewLog'>) {
  const t = useTranslate()
  const [only] = games.length === 1 ? games : []
  return (
    <section className="rise rounded-[10px] border border-patina-500/30 bg-patina-500/10 p-2.5">
      <p className="flex items-center gap-2 px-0.5 text-xs font-medium text-patina-400">
        <span className="size-2 animate-pulse rounded-full bg-patina-400" />
        {only ? t(only.stopping ? 'sidebar.stopping' : 'sidebar.gameRunning') : t('sidebar.gamesRunning', { count: games.length })}
        {only?.stopping && (
          <Button size="sm" variant="danger" title={t('sidebar.endGame')} onClick={() => onStop(only.id)} className="-my-1 ml-auto h-5.5! px-2!">
            {t('sidebar.end')}
          </Button>
        )}
      </p>
      {only ? (
        <>
          <p className="truncate px-0.5 pl-4.5 text-xs text-soft">{only.name}</p>
          <div className="mt-2 grid grid-cols-2 gap-1.5">
            <Button size="sm" icon={<ScrollText />} title={t('sidebar.viewLiveLogs')} onClick={() => onViewLog(only.id)}>
              {t('sidebar.logs')}
            </Button>
            <Button
              size="sm"
              icon={<Square fill="currentColor" />}
              title={t('sidebar.stopGame')}
              busy={only.stopping}
              onClick={() => onStop(only.id)}
            >
              {t('sidebar.stop')}
            </Button>
          </div>
        </>
      ) : (
        <ul className="menu-scroll -mr-1.5 mt-1 max-h-32 overflow-y-auto">
          {games.map(({ id, name, stopping }) => (
            <li key={id} className="flex h-7 items-center text-xs text-soft">
              <span title={name} className="mr-auto truncate pl-4.5">
                {name}
              </span>
              {stopping && <IconButton size="sm" danger icon={<X />} title={t('sidebar.endNamed', { name })} onClick={() => onStop(id)} />}
              <IconButton size="sm" icon={<ScrollText />} title={t('sidebar.logsOf', { name })} onClick={() => onViewLog(id)} />
              <IconButton
                size="sm"
                danger
                icon={stopping ? <Spinner /> : <Square fill="currentColor" />}
                title={t('sidebar.stopNamed', { name })}
                disabled={stopping}
                onClick={() => onStop(id)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
