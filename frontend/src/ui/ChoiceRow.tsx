import type { KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { CheckMark } from './Checkbox'

interface Props {
  /** A check box, or one of several choices. */
  kind?: 'checkbox' | 'radio'
  chosen: boolean
  onChoose: () => void
  disabled?: boolean
  /** Between the mark and the text. */
  icon?: ReactNode
  title: ReactNode
  /** Links in it can be followed without choosing the row. */
  description?: ReactNode
  /** At the row's end. */
  end?: ReactNode
}

/** A row that can be ticked, or chosen among others. */
export function ChoiceRow({ kind = 'checkbox', chosen, onChoose, disabled, icon, title, description, end }: Props) {
  const press = (event: KeyboardEvent) => {
    if (disabled || event.target !== event.currentTarget || (event.key !== ' ' && event.key !== 'Enter')) return
    event.preventDefault()
    onChoose()
  }
  const click = (event: MouseEvent) => {
    if (!disabled && !(event.target as Element).closest('a')) onChoose()
  }
  return (
    <div
      role={kind}
      aria-checked={chosen}
      aria-disabled={disabled}
      tabIndex={disabled ? -1 : 0}
      onClick={click}
      onKeyDown={press}
      className="group flex cursor-pointer items-center gap-3 rounded-control border border-edge bg-control px-3 py-2.5 transition-colors hover:bg-ink-700 aria-checked:border-ambrel-500/50 aria-checked:bg-ambrel-500/10 aria-disabled:pointer-events-none aria-disabled:opacity-55"
    >
      {kind === 'checkbox' ? (
        <CheckMark checked={chosen} />
      ) : (
        <span className="size-4.5 shrink-0 rounded-full border border-fg/35 bg-control transition-all group-aria-checked:border-[5px] group-aria-checked:border-ambrel-500 group-aria-checked:bg-on-accent" />
      )}
      {icon}
      <span className="min-w-0 grow">
        <span className="flex items-center gap-2 text-sm font-medium text-fg">{title}</span>
        {description && <span className="block text-xs text-muted">{description}</span>}
      </span>
      {end}
    </div>
  )
}
