import { useEffect, useRef } from 'react'

/** Whether the component still shows, for what ends later. */
export function useShown() {
  const shown = useRef(true)
  useEffect(() => {
    shown.current = true
    return () => void (shown.current = false)
  }, [])
  return shown
}
