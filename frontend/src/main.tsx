import './app/begin'
import { createRoot } from 'react-dom/client'
import { AppRoot } from './app/AppRoot'
import { loadTheRest } from './app/later'
import './theme/theme.css'

// Only text fields have a menu of the browser's own.
addEventListener('contextmenu', event => {
  const field = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]')
  if (!field) event.preventDefault()
})

createRoot(document.getElementById('root')!).render(<AppRoot />)
setTimeout(loadTheRest, 1500)
