import type { ReactNode } from 'react'

interface Props {
  /** Else it shows only while the card is pointed at or has the keyboard's focus. */
  always?: boolean
  className: string
  children: ReactNode
}

/** Small buttons in the corner of a picture on a card of a VirtualGrid, readable on any picture and theme. */
export const OnPicture = ({ always, className, children }: Props) => (
  <span
    className={`absolute top-1.5 rounded-control bg-black/60 [&_button]:text-white/85 [&_button[aria-pressed=true]]:text-[#ffb44d] ${always ? '' : 'opacity-0 transition-opacity group-focus-within/cell:opacity-100 group-hover/cell:opacity-100'} ${className}`}
  >
    {children}
  </span>
)
