import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { NumberField } from '../../ui/fields'
import { gigabytes } from '../../ui/memory'
import type { QuickSettingProps } from './quickSetting'

/** The most and the least memory of the game. An emptied field takes the launcher's default. */
export function MemoryPair({ instance, settings, onSaveInstance }: QuickSettingProps) {
  const t = useTranslate()
  const { default_max_memory_mb, default_min_memory_mb } = settings
  const max = instance.max_memory_mb ?? default_max_memory_mb
  const min = instance.min_memory_mb ?? default_min_memory_mb
  const setMax = (value: number) =>
    onSaveInstance({ max_memory_mb: value, ...(min > value && { min_memory_mb: value }) })
  const row = (label: string, mb: number, field: ReactNode) => (
    <div className="flex flex-col gap-1">
      <span className="flex justify-between gap-2 text-2xs text-muted">
        <span className="truncate">{label}</span>
        <span className="shrink-0 tabular-nums">{gigabytes(mb)}</span>
      </span>
      {field}
    </div>
  )
  return (
    <>
      {row(
        t('ui.maxMemory'),
        max,
        <NumberField
          label={t('ui.maxMemory')}
          value={max}
          min={1024}
          max={65_536}
          step={512}
          onChange={value => setMax(value ?? default_max_memory_mb)}
        />,
      )}
      {row(
        t('ui.minMemory'),
        min,
        <NumberField
          label={t('ui.minMemory')}
          value={min}
          min={512}
          max={max}
          step={512}
          onChange={value => onSaveInstance({ min_memory_mb: Math.min(value ?? default_min_memory_mb, max) })}
        />,
      )}
    </>
  )
}
