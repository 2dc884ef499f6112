import './app/begin'
import { createRoot } from 'react-dom/client'
import { AppRoot } from './app/AppRoot'
import { applyAccent } from './theme/accent'
import './theme/theme.css'
import { applyLook, lastLook } from './theme/themes'
import './ui/doubleClicks'

// Only text fields have a menu of the browser's own.
addEventListener('contextmenu', event => {
  const field = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
  if (!field) event.preventDefault()
})

const look = lastLook()
applyLook(look)() // without following the desktop: the settings may say something else
applyAccent(look.accent)
createRoot(document.getElementById('root')!).render(<AppRoot />)
