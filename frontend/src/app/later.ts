import { createElement, lazy, useState, type Attributes, type ComponentType } from 'react'

const loads: (() => Promise<unknown>)[] = []

/** A component that the first view can do without: its code comes when it shows, or once the page is at rest. */
export function later<P extends object>(load: () => Promise<ComponentType<P>>) {
  let loaded: ComponentType<P> | undefined
  const fetch = async () => (loaded = await load())
  const Waiting = lazy(async () => ({ default: await fetch() }))
  loads.push(fetch)
  return function Later(props: P & Attributes) {
    // React lets what is lazy wait for 300 ms before it shows, even when its code is there.
    const [{ Shown }] = useState(() => ({ Shown: loaded ?? (Waiting as ComponentType<P>) }))
    return createElement(Shown, props)
  }
}

/** Loads what is left, so that nobody waits for it later. */
export const loadTheRest = () => Promise.all(loads.map(load => load())).catch(() => {})
