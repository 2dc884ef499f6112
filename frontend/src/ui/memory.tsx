import { useId, useState, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { NumberField, ToggleRow } from './fields'

const usualCap = 16_384
const highCap = 65_536

/** In GB, with a decimal only where it says something. */
export const gigabytes = (mb: number) => `${(mb / 1024).toFixed(mb % 1024 === 0 ? 0 : 1)} GB`

interface SliderProps {
  label: string
  value: number
  onChange: (mb: number) => void
  min: number
  max: number
  step?: number
}

export function MemorySlider({ label, value, onChange, min, max, step = 512 }: SliderProps) {
  const id = useId()
  const filled = max > min ? ((value - min) / (max - min)) * 100 : 100
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <label htmlFor={id} className="mr-auto text-xs font-medium text-soft">
          {label}
        </label>
        <span className="w-22">
          <NumberField {...{ value, min, max, step, label }} onChange={mb => mb && onChange(mb)} />
        </span>
        <span className="w-11 text-right text-xs text-muted tabular-nums">{gigabytes(value)}</span>
      </div>
      <input
        id={id}
        type="range"
        {...{ value, min, max, step }}
        onChange={event => onChange(Number(event.target.value))}
        className="slider"
        style={{ '--filled': `${filled}%` }}
      />
    </div>
  )
}

interface RangeProps {
  max: number
  min: number
  onChange: (max: number, min: number) => void
  note?: ReactNode
}

/** The most and the least memory of a game, in MB. */
export function MemoryRange({ max, min, onChange, note }: RangeProps) {
  const t = useTranslate()
  const needed = Math.max(max, min) > usualCap
  const [wanted, setWanted] = useState(needed)
  const high = wanted || needed
  const cap = high ? highCap : usualCap
  const setHigh = (on: boolean) => {
    setWanted(on)
    if (!on) onChange(Math.min(max, usualCap), Math.min(min, usualCap))
  }
  return (
    <div className="flex flex-col gap-4">
      <ToggleRow label={t('ui.allowHighMem')} description={t('ui.allowHighMemDesc')} checked={high} onChange={setHigh} />
      <MemorySlider
        label={t('ui.maxMemory')}
        value={max}
        min={1024}
        max={cap}
        onChange={value => onChange(value, Math.min(min, value))}
      />
      <MemorySlider
        label={t('ui.minMemory')}
        value={min}
        min={512}
        max={Math.min(max, cap)}
        onChange={value => onChange(max, Math.min(value, max))}
      />
      {note && <p className="text-2xs text-muted">{note}</p>}
    </div>
  )
}
