import type { ReactNode } from 'react'

/** A tab that asks for a few things: its buttons stay at the foot. */
export const Form = ({ footer, children }: { footer: ReactNode; children: ReactNode }) => (
  <div className="flex h-full flex-col">
    <div className="menu-scroll min-h-0 grow overflow-y-auto p-5">
      <div className="mx-auto flex min-h-full max-w-[640px] flex-col gap-5">{children}</div>
    </div>
    <footer className="flex shrink-0 items-center justify-end gap-2 border-t border-edge px-5 py-3.5">{footer}</footer>
  </div>
)
