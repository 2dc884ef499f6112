/** What a click can be meant for. Where there is none of these, it is for the very thing that it hits. */
const controls = 'a, button, label, input, textarea, li, [role]'

function aimOf(target: Element) {
  const control = target.closest(controls) ?? target
  // PLAY and Stop are one button, "Next" and "Finish": what says something else is another thing to press.
  const says = control instanceof HTMLButtonElement ? (control.ariaLabel ?? control.textContent) : control
  return { control, says }
}

/** What the present series is meant for. */
let aim: ReturnType<typeof aimOf> | undefined

/**
 * A series of clicks, as the system counts it, is for the control that it began on, and so is a key that is held down
 * or pressed twice. What comes there meanwhile gets none of it: the answer where a question appears, the next entry's
 * bin where a list closes up.
 */
function keepSeries(event: Event, count: number) {
  if (count === 0) return // an assistive tool's, or what a key makes of itself
  const hit = aimOf(event.target as Element)
  if (count === 1) aim = hit
  if (!aim || (hit.control === aim.control && hit.says === aim.says)) return
  event.stopImmediatePropagation()
  event.preventDefault()
  const next = hit.says === aim.says && !aim.control.isConnected
  if (event.type === 'click' && next) aim = hit // who goes on pressing where a bin has gone with its entry means the next
}

// Disabled buttons hear of nothing but the pointer.
for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const)
  addEventListener(type, event => keepSeries(event, event.detail), true)

let last: KeyboardEvent | undefined
function pressKey(event: KeyboardEvent) {
  const again = event.repeat || (event.key === last?.key && event.timeStamp - last.timeStamp < 400)
  last = event
  if (event.key === 'Enter') keepSeries(event, again ? 2 : 1)
}
addEventListener('keydown', pressKey, true)
