import { Check, Minus } from 'lucide-react'
import type { ReactNode } from 'react'

/** "mixed" when only some of what it stands for is chosen. */
export type Checked = boolean | 'mixed'

/** The box alone, for what can be chosen in other ways too. */
export const CheckMark = ({ checked }: { checked: Checked }) => (
  <span
    className={`grid size-4.5 shrink-0 place-items-center rounded-[5px] border transition-colors [&>svg]:size-3 ${checked ? 'border-ambrel-500 bg-ambrel-500 text-on-accent' : 'border-fg/35 bg-control text-transparent'}`}
  >
    {checked === 'mixed' ? <Minus strokeWidth={4} /> : <Check strokeWidth={4} />}
  </span>
)

interface Props {
  checked: Checked
  onChange: (checked: boolean) => void
  label: ReactNode
  description?: ReactNode
  disabled?: boolean
}

/** For one of several things to take; a setting that acts at once is a `ToggleRow`. */
export function Checkbox({ checked, onChange, label, description, disabled }: Props) {
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={checked}
      disabled={disabled}
      onClick={() => onChange(checked !== true)}
      className="flex min-h-7 max-w-full items-center gap-2.5 text-left disabled:opacity-50"
    >
      <CheckMark checked={checked} />
      <span className="min-w-0">
        <span className="block truncate text-fg">{label}</span>
        {description && <span className="block text-2xs text-muted">{description}</span>}
      </span>
    </button>
  )
}
