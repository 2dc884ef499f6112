import type { KeyboardEvent } from 'react'

const center = ({ left, width }: DOMRect) => left + width / 2

/** The element that lies next in the direction of an arrow key; up and down keep to the column. */
function neighbour(from: HTMLElement, stops: HTMLElement[], key: string) {
  const at = stops.indexOf(from)
  if (key === 'ArrowRight') return stops[at + 1]
  if (key === 'ArrowLeft') return stops[at - 1]
  const here = from.getBoundingClientRect()
  const down = key === 'ArrowDown'
  const rows = (down ? stops.slice(at + 1) : stops.slice(0, at).reverse())
    .map(stop => ({ stop, box: stop.getBoundingClientRect() }))
    .filter(({ box }) => (down ? box.top >= here.bottom - 1 : box.bottom <= here.top + 1))
  const row = rows.filter(({ box }) => box.top === rows[0]?.box.top)
  const distance = (box: DOMRect) => Math.abs(center(box) - center(here))
  return row.sort((a, b) => distance(a.box) - distance(b.box))[0]?.stop
}

/** Moves the focus between the elements marked `data-stop`. False for any other key. */
export function followArrows(event: KeyboardEvent<HTMLElement>) {
  const from = (event.target as HTMLElement).closest<HTMLElement>('[data-stop]')
  if (!from || !event.key.startsWith('Arrow')) return false
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-stop]:not([inert] *)')]
  const next = neighbour(from, stops, event.key)
  const button = next?.matches('button') ? next : next?.querySelector('button')
  button?.focus()
  next?.scrollIntoView({ block: 'nearest' })
  return true
}
