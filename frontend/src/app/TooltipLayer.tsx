import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '../theme/accent'

interface Tip {
  text: string
  rect: DOMRect
}

/** Shows `title` attributes in the page's own look, in place of the browser. */
export function TooltipLayer() {
  const [tip, setTip] = useState<Tip | null>(null)
  const box = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let target: Element | null = null
    let title = ''
    let timer = 0
    const hide = () => {
      clearTimeout(timer)
      // React may have given it a new title meanwhile.
      if (target?.isConnected && !target.hasAttribute('title')) target.setAttribute('title', title)
      target = null
      setTip(null)
    }
    const enter = ({ target: element }: Event) => {
      const titled = element instanceof Element ? element.closest('[title]') : null
      if (!titled || titled === target || !titled.getAttribute('title')?.trim()) return
      hide()
      target = titled
      title = titled.getAttribute('title')!
      titled.removeAttribute('title')
      timer = window.setTimeout(() => {
        if (titled.isConnected) setTip({ text: title, rect: titled.getBoundingClientRect() })
      }, 420)
    }
    const leave = ({ relatedTarget }: MouseEvent) => {
      if (target && !(relatedTarget instanceof Node && target.contains(relatedTarget))) hide()
    }
    const listeners: [keyof WindowEventMap, (event: never) => void][] = [
      ['mouseover', enter],
      ['mouseout', leave],
      ['scroll', hide],
      ['mousedown', hide],
      ['keydown', hide],
      ['blur', hide],
    ]
    for (const [name, listener] of listeners) addEventListener(name, listener as EventListener, true)
    return () => {
      hide()
      for (const [name, listener] of listeners) removeEventListener(name, listener as EventListener, true)
    }
  }, [])

  useLayoutEffect(() => {
    if (!tip || !box.current) return
    const { offsetWidth: width, offsetHeight: height, style } = box.current
    const { left, right, top, bottom } = tip.rect
    style.left = `${clamp((left + right - width) / 2, 6, innerWidth - width - 6)}px`
    style.top = `${top < 48 ? bottom + 8 : top - height - 8}px`
  }, [tip])

  if (!tip) return null
  return (
    <div
      ref={box}
      role="tooltip"
      className="tip-fade pointer-events-none fixed z-60 max-w-80 whitespace-pre-line rounded-[7px] border border-white/10 bg-[#0b0b0c] px-2.5 py-1.5 text-xs text-[#ededed] shadow-pop"
    >
      {tip.text}
    </div>
  )
}
