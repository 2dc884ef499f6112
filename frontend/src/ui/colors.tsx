import { Check } from 'lucide-react'
import { useRef, useState, type PointerEvent, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { recall, remember } from '../state/remember'
import { accentPresets, brandColor, clamp, hexToRgb, hueOf, rgbToHex } from '../theme/accent'
import { IconButton } from './Button'
import { Popup, type Anchor } from './popup'
import { useFollowing } from './useFollowing'

const same = (a: string | null, b: string | null) => a?.toLowerCase() === b?.toLowerCase()
const isPreset = (color: string) => accentPresets.some(preset => same(preset, color))
const hexDigits = (text: string) => text.replace(/[^0-9a-f]/gi, '').slice(0, 6)

interface SwatchProps {
  color: string
  title: string
  chosen: boolean
  onClick: () => void
  children?: ReactNode
}

export function Swatch({ color, title, chosen, onClick, children }: SwatchProps) {
  return (
    <button
      type="button"
      title={title}
      aria-label={title}
      aria-pressed={chosen}
      onClick={onClick}
      className="pressable grid size-7 shrink-0 place-items-center rounded-full text-white shadow-[inset_0_0_0_1px_rgb(0_0_0/0.18)] ring-fg/80 ring-offset-2 ring-offset-ink-850 transition-shadow hover:ring-1 aria-pressed:ring-2 [&>svg]:size-3.5 [&>svg]:drop-shadow"
      style={{ background: color }}
    >
      {chosen ? <Check strokeWidth={3} /> : children}
    </button>
  )
}

interface AccentPickerProps {
  value: string | null
  onChange: (color: string | null) => void
}

export function AccentPicker({ value, onChange }: AccentPickerProps) {
  const t = useTranslate()
  return (
    <div className="flex flex-wrap items-center gap-2.5 py-1">
      <Swatch color={brandColor} title={t('theme.accentDefault')} chosen={!value} onClick={() => onChange(null)} />
      <span className="h-5 w-px bg-edge" />
      {accentPresets.map(color => (
        <Swatch key={color} color={color} title={color} chosen={same(color, value)} onClick={() => onChange(color)} />
      ))}
      <CustomColorPicker
        selected={value}
        active={value !== null && !isPreset(value)}
        onPick={onChange}
        storageKey="xqv.accent.custom"
      />
    </div>
  )
}

function storedColor(key: string) {
  const text = recall(key) ?? ''
  return /^#[0-9a-f]{6}$/.test(text) ? text : null
}

interface CustomColorPickerProps {
  selected: string | null
  /** Whether the selected colour is the custom one. */
  active: boolean
  onPick: (color: string | null) => void
  /** Where the last custom colour is remembered. */
  storageKey: string
}

export function CustomColorPicker({ selected, active, onPick, storageKey }: CustomColorPickerProps) {
  const t = useTranslate()
  const [stored, setStored] = useState(() => storedColor(storageKey))
  const [anchor, setAnchor] = useState<Anchor | null>(null)
  const shown = active ? selected : stored

  const keep = (color: string | null) => {
    setStored(color)
    remember(storageKey, color)
  }
  if (active && selected && !same(selected, stored)) keep(selected.toLowerCase())

  const pick = (digits: string) => {
    const color = `#${digits.toLowerCase()}`
    keep(color)
    onPick(color)
  }
  const clear = () => {
    keep(null)
    if (active) onPick(null)
  }
  return (
    <span className="flex items-center gap-2">
      <button
        type="button"
        title={t('theme.accentCustom')}
        aria-label={t('theme.accentCustom')}
        aria-pressed={active}
        onClick={event => {
          if (shown) pick(shown.slice(1))
          setAnchor(event.currentTarget.getBoundingClientRect())
        }}
        className="pressable size-7 shrink-0 rounded-full shadow-[inset_0_0_0_1px_rgb(0_0_0/0.18)] ring-fg/80 ring-offset-2 ring-offset-ink-850 transition-shadow hover:ring-1 aria-pressed:ring-2"
        style={{ background: shown ?? 'conic-gradient(#f43f5e, #eab308, #10b981, #3b82f6, #a855f7, #f43f5e)' }}
      />
      <HexField color={shown} onColor={pick} onEmpty={clear} label={t('theme.accentCustom')} />
      {anchor && (
        <ColorPopover
          anchor={anchor}
          value={shown ?? brandColor}
          onChange={color => pick(color.slice(1))}
          onClose={() => setAnchor(null)}
        />
      )}
    </span>
  )
}

interface HexFieldProps {
  color: string | null
  onColor: (digits: string) => void
  onEmpty?: () => void
  label: string
}

function HexField({ color, onColor, onEmpty, label }: HexFieldProps) {
  const shown = color?.slice(1) ?? ''
  const [text, setText] = useFollowing(shown)
  const type = (typed: string) => {
    const digits = hexDigits(typed)
    setText(digits)
    if (digits.length === 6) onColor(digits)
    if (digits === '') onEmpty?.()
  }
  return (
    <span className="relative">
      <span className="absolute top-1/2 left-2.5 -translate-y-1/2 font-mono text-xs text-muted">#</span>
      <input
        value={text}
        aria-label={label}
        placeholder="rrggbb"
        spellCheck={false}
        onChange={event => type(event.target.value)}
        onBlur={() => setText(shown)}
        className="field w-24 pl-6 font-mono text-xs"
      />
    </span>
  )
}

interface ColorPopoverProps {
  anchor: Anchor
  value: string
  onChange: (color: string) => void
  onClose: () => void
}

/** Hue in degrees, saturation and value from 0 to 1. */
type Hsv = { hue: number; saturation: number; value: number }

export function hexToHsv(hex: string): Hsv {
  const rgb = hexToRgb(hex)
  const max = Math.max(...rgb)
  return { hue: hueOf(rgb), saturation: max === 0 ? 0 : 1 - Math.min(...rgb) / max, value: max / 255 }
}
export function hsvToHex({ hue, saturation, value }: Hsv) {
  const channel = (n: number) => {
    const k = (n + hue / 60) % 6
    return 255 * value * (1 - saturation * clamp(Math.min(k, 4 - k), 0, 1))
  }
  return rgbToHex([channel(5), channel(3), channel(1)])
}

function ColorPopover({ anchor, value, onChange, onClose }: ColorPopoverProps) {
  const t = useTranslate()
  // Kept beside the value, since black and grey have no hue to come back to.
  const [own, setOwn] = useState(() => hexToHsv(value))
  const color = same(hsvToHex(own), value) ? own : hexToHsv(value)
  const change = (part: Partial<Hsv>) => {
    const next = { ...color, ...part }
    setOwn(next)
    onChange(hsvToHex(next))
  }
  const hex = hsvToHex(color)
  return (
    <Popup anchor={anchor} onClose={onClose} width={240} className="p-3!">
      <div className="flex flex-col gap-3">
        <DragArea
          onMove={(x, y) => change({ saturation: x, value: 1 - y })}
          className="h-40 rounded-lg"
          style={`linear-gradient(transparent, #000), linear-gradient(90deg, #fff, hsl(${color.hue} 100% 50%))`}
          x={color.saturation}
          y={1 - color.value}
        />
        <DragArea
          onMove={x => change({ hue: x * 360 })}
          className="h-3 rounded-full"
          style="linear-gradient(90deg, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00)"
          x={color.hue / 360}
          y={0.5}
        />
        <div className="flex items-center gap-2">
          <span className="size-8 shrink-0 rounded-control border border-edge" style={{ background: hex }} />
          <HexField color={hex} onColor={digits => onChange(`#${digits.toLowerCase()}`)} label={hex} />
          <IconButton icon={<Check />} title={t('common.done')} onClick={onClose} className="ml-auto" />
        </div>
      </div>
    </Popup>
  )
}

interface DragAreaProps {
  /** Given the place from 0 to 1 in each direction. */
  onMove: (x: number, y: number) => void
  x: number
  y: number
  className: string
  style: string
}

function DragArea({ onMove, x, y, className, style }: DragAreaProps) {
  const area = useRef<HTMLDivElement>(null)
  const follow = (event: PointerEvent) => {
    if (event.type === 'pointerdown') area.current!.setPointerCapture(event.pointerId)
    else if (!area.current!.hasPointerCapture(event.pointerId)) return
    const { left, top, width, height } = area.current!.getBoundingClientRect()
    onMove(clamp((event.clientX - left) / width, 0, 1), clamp((event.clientY - top) / height, 0, 1))
  }
  return (
    <div
      ref={area}
      onPointerDown={follow}
      onPointerMove={follow}
      className={`relative cursor-crosshair touch-none ${className}`}
      style={{ background: style }}
    >
      <span
        className="pointer-events-none absolute size-4 -translate-1/2 rounded-full border-2 border-white shadow-[0_0_0_1px_rgb(0_0_0/0.4)]"
        style={{ left: `${x * 100}%`, top: `${y * 100}%` }}
      />
    </div>
  )
}
