import { useId } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { brandColor } from '../../theme/accent'
import { themes, type Theme } from '../../theme/themes'

interface Props {
  value: string
  onChange: (id: string) => void
}

/** Every theme as a small picture of the page. An unknown one counts as following the system. */
export function ThemePicker({ value, onChange }: Props) {
  const t = useTranslate()
  const name = useId()
  const chosen = themes.some(theme => theme.id === value) ? value : 'system'
  const dark = themes.find(theme => theme.id === 'ambrel-dark')!
  const light = themes.find(theme => theme.id === 'ambrel-light')!
  return (
    <div role="radiogroup" aria-label={t('settings.appearance.theme')} className="grid grid-cols-6 gap-x-3 gap-y-3.5">
      {themes.map(theme => (
        <label key={theme.id} className={`group relative min-w-0 ${theme.id === 'system' ? 'col-span-2' : ''}`}>
          <input
            type="radio"
            name={name}
            checked={theme.id === chosen}
            onChange={() => onChange(theme.id)}
            className="peer absolute inset-0 opacity-0"
          />
          <span className="flex h-14 overflow-hidden rounded-[9px] border border-edge ring-ambrel-500 ring-offset-2 ring-offset-ink-850 transition-shadow group-hover:ring-1 peer-checked:ring-2 peer-focus-visible:outline-2 peer-focus-visible:outline-offset-5 peer-focus-visible:outline-fg/60">
            {theme.id === 'system' ? (
              <>
                <Miniature theme={dark} />
                <Miniature theme={light} />
              </>
            ) : (
              <Miniature theme={theme} />
            )}
          </span>
          <span className="mt-1.5 block truncate text-center text-2xs text-muted peer-checked:font-medium peer-checked:text-fg">
            {t(theme.label)}
          </span>
        </label>
      ))}
    </div>
  )
}

const Miniature = ({ theme: { className = '', accent } }: { theme: Theme }) => (
  <span aria-hidden className={`flex min-w-0 flex-1 gap-1.5 bg-ink-950 pt-2 pl-1.5 ${className}`}>
    <span className="mt-1 flex w-3 flex-col gap-1">
      <span className="h-1 rounded-full" style={{ background: accent ?? brandColor }} />
      <span className="h-1 rounded-full bg-ink-600/60" />
      <span className="h-1 rounded-full bg-ink-600/60" />
    </span>
    <span className="flex flex-1 flex-col gap-1.5 rounded-tl-md border border-edge bg-ink-900 p-1.5">
      <span className="h-1 w-3/5 rounded-full bg-fg/80" />
      <span className="h-4 rounded-sm border border-edge bg-ink-800" />
      <span className="h-1.5 w-2/5 rounded-full" style={{ background: accent ?? brandColor }} />
    </span>
  </span>
)
