import { useEffect, useState } from 'react'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'

/** The loaders with a build for a game version; undefined while that is not known. Waits until typing has paused. */
export function useSupportedLoaders(mc: string) {
  const [settled, setSettled] = useState(mc)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(mc), 400)
    return () => clearTimeout(timer)
  }, [mc])
  const known = settled === mc && mc !== ''
  return useNative(known ? `supported-loaders:${mc}` : null, () => call('supported_loaders', { minecraftVersion: mc })).value
}
