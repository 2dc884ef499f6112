import type { ReactNode } from 'react'

interface Props {
  /** A back button. */
  lead?: ReactNode
  title: ReactNode
  subtitle?: ReactNode
  /** Buttons at the end of the heading. */
  actions?: ReactNode
  footer?: ReactNode
  children: ReactNode
}

/** One step of a dialog that has several: heading and buttons stay, what is between them scrolls. */
export const StepFrame = ({ lead, title, subtitle, actions, footer, children }: Props) => (
  <div className="swap-in flex h-full min-h-0 flex-col">
    <header className="flex shrink-0 items-center gap-3 px-5 pt-4 pb-3">
      {lead}
      <div className="mr-auto min-w-0">
        <h3 className="truncate text-lg font-semibold text-fg">{title}</h3>
        {subtitle && <p className="truncate text-xs text-muted">{subtitle}</p>}
      </div>
      {actions}
    </header>
    <div className="menu-scroll min-h-0 grow overflow-y-auto px-5 pb-5">{children}</div>
    {footer && (
      <footer className="flex shrink-0 items-center justify-end gap-2 border-t border-edge px-5 py-3.5">{footer}</footer>
    )}
  </div>
)
