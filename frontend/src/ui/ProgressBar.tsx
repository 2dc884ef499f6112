interface Props {
  /** null: the amount is not known. */
  percent: number | null
  className?: string
}

export function ProgressBar({ percent, className = '' }: Props) {
  return (
    <div
      role="progressbar"
      aria-valuenow={percent ?? undefined}
      className={`h-1.5 overflow-hidden rounded-full bg-ink-700 ${className}`}
    >
      <div
        className="progress-fill h-full rounded-full transition-[width] duration-300"
        style={{ width: `${percent ?? 40}%` }}
      />
    </div>
  )
}
