import { Copy, Minus, Square, X } from 'lucide-react'
import { useEffect, useState, type MouseEvent, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { call, isDesktopShell, on } from '../native/transport'

const ignore = () => {}

/** The window has no frame of its own: this bar moves it. */
export function TitleBar() {
  // A move that began at the press would swallow the second click of a double one.
  const drag = (event: MouseEvent) => {
    if (event.buttons === 1 && event.target === event.currentTarget) call('window_drag').catch(ignore)
  }
  return (
    <header
      onMouseMove={drag}
      onDoubleClick={event => event.target === event.currentTarget && call('window_toggle_maximized').catch(ignore)}
      className="relative flex h-7 shrink-0 justify-end"
    >
      <span className="pointer-events-none absolute inset-0 grid place-items-center font-brand text-xs font-bold tracking-wide text-muted">
        Vornick Launcher
      </span>
      {isDesktopShell() && !/mac/i.test(navigator.userAgent) && <WindowButtons />}
    </header>
  )
}

function WindowButtons() {
  const t = useTranslate()
  const [maximized, setMaximized] = useState(false)
  useEffect(() => {
    call('window_is_maximized').then(setMaximized, ignore)
    return on('window://resized', setMaximized)
  }, [])
  const button = (title: string, icon: ReactNode, action: () => Promise<unknown>, className = 'hover:bg-ink-700') => (
    <button
      type="button"
      tabIndex={-1}
      title={title}
      aria-label={title}
      onClick={() => void action().catch(ignore)}
      className={`relative grid w-11 place-items-center text-muted transition-colors hover:text-fg ${className}`}
    >
      {icon}
    </button>
  )
  return (
    <>
      {button(t('titleBar.minimize'), <Minus size={14} />, () => call('window_minimize'))}
      {button(
        t(maximized ? 'titleBar.restore' : 'titleBar.maximize'),
        maximized ? <Copy size={12} className="-scale-x-100" /> : <Square size={11} />,
        () => call('window_toggle_maximized'),
      )}
      {button(t('common.close'), <X size={15} />, () => call('window_close'), 'hover:bg-[#e5484d] hover:text-white')}
    </>
  )
}
