// Listens to the native side and asks for what all views share. `main.tsx` imports this first, so that the answers are
// on their way while the browser reads the larger part of the page: what draws it.
import { isDesktopShell } from '../native/transport'
import { listenToNative } from './eventHandlers'
import { greetVersion } from './launcherDialogs'
import { loadShared } from './startup'
import { takeStartupInput } from './startupInput'

if (import.meta.env.DEV && !window.native) window.native = (await import('../../dev/native')).native

if (isDesktopShell()) {
  listenToNative()
  takeStartupInput().catch(() => {})
  void loadShared().then(greetVersion).catch(() => {})
}
