import { useEffect, useRef, useState } from 'react'

const observers = new WeakMap<Element, IntersectionObserver>()
const waiting = new WeakMap<Element, () => void>()

function observerFor(root: Element) {
  const known = observers.get(root)
  if (known) return known
  const report = (entries: IntersectionObserverEntry[]) => {
    for (const { target, isIntersecting } of entries) if (isIntersecting) waiting.get(target)?.()
  }
  const fresh = new IntersectionObserver(report, { root, rootMargin: '100% 0px' })
  observers.set(root, fresh)
  return fresh
}

/**
 * Whether an element of a long view has come near to what is visible, so that it need not draw its content before.
 * From then on it stays true.
 */
export function useNear<E extends Element>(initially: boolean) {
  const element = useRef<E>(null)
  const [near, setNear] = useState(initially)
  useEffect(() => {
    const target = element.current!
    const view = target.closest('[data-scrolls]')
    if (near || !view) return
    const observer = observerFor(view)
    waiting.set(target, () => setNear(true))
    observer.observe(target)
    return () => observer.unobserve(target)
  }, [near])
  return [element, near] as const
}
