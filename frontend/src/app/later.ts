import { createElement, useEffect, useState, type Attributes, type ComponentType } from 'react'
import { useLayer } from '../ui/layers'

/**
 * A component that the first view can do without: its code is read when it first shows, which takes a moment, and
 * costs no memory before. Escape closes a dialog that is on its way. (React's `lazy` would let it wait for 300 ms more.)
 */
export function later<P extends object>(load: () => Promise<ComponentType<P>>) {
  let loaded: ComponentType<P> | undefined
  return function Later(props: P & Attributes) {
    const [Shown, show] = useState(() => loaded)
    useEffect(() => {
      if (Shown) return
      const fail = (error: unknown) =>
        show(() => {
          throw error // for the boundary around it
        })
      load().then(component => show(() => (loaded = component)), fail)
    }, [Shown])
    useLayer(!Shown && 'onClose' in props, () => (props as { onClose?: () => void }).onClose?.())
    return Shown ? createElement(Shown, props) : null
  }
}
