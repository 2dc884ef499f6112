import { lazy, type ComponentType } from 'react'

const loads: (() => Promise<unknown>)[] = []

/** A component that the first view can do without: its code comes when it shows, or once the page is at rest. */
export function later<P>(load: () => Promise<ComponentType<P>>) {
  loads.push(load)
  return lazy(async () => ({ default: await load() }))
}

/** Loads what is left, so that nobody waits for it later. */
export const loadTheRest = () => Promise.all(loads.map(load => load())).catch(() => {})
