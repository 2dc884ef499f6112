import { createRoot } from 'react-dom/client'
import { AppRoot } from './app/AppRoot'
import { listenToNative } from './app/eventHandlers'
import { loadTheRest } from './app/later'
import { loadShared } from './app/startup'
import { takeStartupInput } from './app/startupInput'
import { isDesktopShell } from './native/transport'
import './theme/theme.css'

if (import.meta.env.DEV && !window.native) window.native = (await import('../dev/native')).native

// Only text fields have a menu of the browser's own.
addEventListener('contextmenu', event => {
  const field = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
  if (!field) event.preventDefault()
})

// Asked before anything is drawn, so that the answers come early.
if (isDesktopShell()) {
  listenToNative()
  takeStartupInput().catch(() => {})
  void loadShared().then(() => setTimeout(loadTheRest, 1000))
}

createRoot(document.getElementById('root')!).render(<AppRoot />)
