import { createRoot } from 'react-dom/client'
import { AppRoot } from './app/AppRoot'
import './theme/theme.css'

createRoot(document.getElementById('root')!).render(<AppRoot />)
