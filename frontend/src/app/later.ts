import { createElement, useEffect, useState, type Attributes, type ComponentType } from 'react'

/**
 * A component that the first view can do without: its code is read when it first shows, which takes a moment, and
 * costs no memory before. (React's `lazy` would let it wait for 300 ms more.)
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
    return Shown ? createElement(Shown, props) : null
  }
}
