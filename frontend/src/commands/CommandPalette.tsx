import { ArrowRight, Pin, PinOff, Search } from 'lucide-react'
import { useEffect, useId, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../i18n/TranslationScope'
import { useClosingAnimation } from '../ui/Dialog'
import { KeyCap } from '../ui/layout'
import { useLayer, useOnTop } from '../ui/layers'
import { accept, completeCommandLine, type Completion } from './completion'
import type { CommandContext } from './context'
import { missingArguments, parseCommandLine, splitLines, withoutSlash, type Argument, type Suggestion } from './grammar'
import { groupIcons } from './groupIcons'
import { suggestInstances } from './lookups'
import { argumentLabel, lineOf, listRows, readPins, togglePin, type Row } from './palette'
import { runCommandLine } from './runner'
import { commandTable } from './table'

interface Props {
  context: CommandContext
  onClose: () => void
}

/** Finds, completes and runs what the launcher can do. The focus stays in its field. */
export function CommandPalette({ context, onClose }: Props) {
  const t = useTranslate()
  const list = useId()
  const overlay = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const { closing, close } = useClosingAnimation(onClose, 140)
  useLayer(!closing, close)
  useOnTop(!closing, overlay, field)

  const [input, setInput] = useState('')
  const [active, setActive] = useState(0)
  const [pins, setPins] = useState(readPins)
  const typing = input.trimStart().startsWith('/')
  const area = typing ? /^help(?:\s+(.*))?$/i.exec(withoutSlash(input)) : null
  const completing = typing && !area
  const completion = useCompletion(completing ? input : null)
  const rows = completing ? [] : area ? listRows(area[1] ?? '', pins, commandTable) : listRows(input, pins, commandTable, suggestInstances())
  const suggestions = completion?.suggestions ?? []
  const count = completing ? suggestions.length : rows.length

  const change = (text: string) => {
    // A slash begins a command, also after a search.
    setInput(text.includes('/') && !input.includes('/') ? text.slice(text.indexOf('/')) : text)
    setActive(0)
    field.current?.focus()
  }
  const run = (line: string) => {
    if (closing) return // a second Enter, which was on its way here
    close()
    setTimeout(() => void runCommandLine(line, commandTable, context))
  }
  const choose = ({ line, needsArguments }: Row) => (needsArguments ? change(`${line.trimEnd()} `) : run(line))
  const pin = (line: string) => setPins(togglePin(line, pins))

  const parsed = completing ? parseCommandLine(input, commandTable) : undefined
  const named = typeof parsed === 'object'
  const runnable = (named && !missingArguments(parsed)) || splitLines(input).length > 1
  const take = () => {
    const suggestion = suggestions[active]
    if (suggestion) change(accept(input, suggestion))
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, currentTarget } = event
    const atEnd = currentTarget.selectionStart === input.length
    if (key === 'ArrowDown' || key === 'ArrowUp') setActive(count && (active + (key === 'ArrowDown' ? 1 : count - 1)) % count)
    else if (completing && suggestions.length > 0 && (key === 'Tab' || (key === 'ArrowRight' && atEnd))) take()
    else if (key === 'Enter' && completing) {
      if (runnable) run(input)
      else take()
    } else if (key === 'Enter' && rows[active]) choose(rows[active])
    else if (key !== 'Tab' || completion) return // the focus waits for what can be completed
    event.preventDefault()
  }

  const line = `/${withoutSlash(input)}`
  const itemId = (index: number) => `${list}-${index}`
  return createPortal(
    <div
      ref={overlay}
      inert={closing} // a command is run once
      className={`fixed inset-0 top-7 z-40 flex justify-center bg-black/45 px-6 pt-[9vh] pb-6 backdrop-blur-[3px] ${closing ? 'modal-overlay-out' : 'modal-overlay'}`}
      onMouseDown={event => event.target === event.currentTarget && close()}
    >
      <div
        role="dialog"
        aria-modal
        aria-label={t('sidebar.commandPalette')}
        className="modal-panel flex h-fit max-h-full w-[640px] max-w-full flex-col overflow-hidden rounded-dialog border border-edge bg-ink-850 shadow-pop"
      >
        <div className="flex h-14 shrink-0 items-center gap-3 border-b border-edge pr-4 pl-5">
          {typing ? (
            <span className="rounded-md bg-ambrel-500/16 px-2 py-0.5 text-2xs font-medium text-accent">
              {t(area ? 'commandPalette.help' : 'commandPalette.actions')}
            </span>
          ) : (
            <Search className="size-4.5 shrink-0 text-muted" />
          )}
          <input
            ref={field}
            role="combobox"
            aria-expanded
            aria-controls={list}
            aria-activedescendant={count > 0 ? itemId(active) : undefined}
            aria-label={t('sidebar.commandPalette')}
            value={input}
            onChange={event => change(event.target.value)}
            onKeyDown={press}
            placeholder={t('commandPalette.searchPlaceholder')}
            spellCheck={false}
            className={`h-full min-w-0 flex-1 bg-transparent text-base text-fg outline-none! placeholder:text-muted ${typing ? 'font-mono text-sm' : ''}`}
          />
          {named && <PinButton pinned={pins.includes(line)} wholeLine onClick={() => pin(line)} />}
          <KeyCap>Ctrl K</KeyCap>
        </div>

        {completion?.signature && <Signature {...completion.signature} />}
        <div id={list} role="listbox" aria-label={t('sidebar.commandPalette')} className="menu-scroll min-h-0 overflow-y-auto p-2">
          {completing
            ? suggestions.map((suggestion, index) => (
                <Item
                  key={suggestion.value}
                  id={itemId(index)}
                  active={index === active}
                  onPoint={() => setActive(index)}
                  onChoose={() => change(accept(input, suggestion))}
                >
                  <SuggestionText {...suggestion} />
                  {index === active && <KeyCap>tab</KeyCap>}
                </Item>
              ))
            : rows.map((row, index) => (
                <div key={`${row.group}${row.line}`} role="presentation">
                  {row.group !== rows[index - 1]?.group && (
                    <p className="px-3 pt-2.5 pb-1 text-2xs font-medium text-muted first:pt-1">{row.group}</p>
                  )}
                  <Item id={itemId(index)} active={index === active} onPoint={() => setActive(index)} onChoose={() => choose(row)}>
                    <RowText {...row} />
                    <PinButton pinned={row.pinned} hidden={index !== active} onClick={() => pin(row.line)} />
                  </Item>
                </div>
              ))}
          {count === 0 && completion && (
            <p className="px-3 py-5 text-center text-muted">
              {runnable ? t('commandPalette.pressEnter') : t('commandPalette.noMatch', { query: input })}
            </p>
          )}
        </div>
        <Hints completing={completing} />
      </div>
    </div>,
    document.body,
  )
}

const nothing: Completion = { suggestions: [] }

/** Null while it is on its way. Lists are asked for once while the palette is open. */
function useCompletion(input: string | null) {
  const [answer, setAnswer] = useState<{ input: string; completion: Completion }>()
  const known = useRef(new Map<Argument, Promise<readonly Suggestion[]>>())
  useEffect(() => {
    if (input === null) return
    let late = false
    const valuesOf = async (argument: Argument) => {
      const values = known.current.get(argument) ?? Promise.resolve(argument.suggest?.() ?? [])
      known.current.set(argument, values)
      return values
    }
    const show = (completion: Completion) => late || setAnswer({ input, completion })
    completeCommandLine(input, commandTable, valuesOf).then(show, () => show(nothing))
    return () => void (late = true)
  }, [input])
  if (input === null) return nothing
  return answer?.input === input ? answer.completion : null
}

function Signature({ command, active }: NonNullable<Completion['signature']>) {
  const t = useTranslate()
  const places = (command.args ?? []).filter(argument => !argument.flag || argument === active)
  const about = active && `${active.name} (${t(active.required ? 'commandPalette.required' : 'commandPalette.optional')})`
  return (
    <div className="border-b border-edge px-5 py-2.5">
      <p className="font-mono text-xs text-soft">
        {lineOf(command)}
        {places.map(argument => (
          <span key={argument.name} className={argument === active ? 'font-semibold text-accent' : 'text-muted'}>
            {` ${argumentLabel(argument)}`}
          </span>
        ))}
      </p>
      <p className="mt-0.5 text-2xs text-muted">
        {about ? [about, active.description].filter(Boolean).join(' - ') : command.summary}
      </p>
    </div>
  )
}

interface ItemProps {
  id: string
  active: boolean
  onPoint: () => void
  onChoose: () => void
  children: ReactNode
}

function Item({ id, active, onPoint, onChoose, children }: ItemProps) {
  const item = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (active) item.current!.scrollIntoView({ block: 'nearest' })
  }, [active])
  return (
    <div
      ref={item}
      id={id}
      role="option"
      aria-selected={active}
      onPointerMove={() => active || onPoint()}
      onClick={onChoose}
      className={`flex h-9 scroll-my-2 items-center gap-3 rounded-control px-3 ${active ? 'bg-fg/8 text-fg' : 'text-soft'}`}
    >
      {children}
    </div>
  )
}

const SuggestionText = ({ value, label, hint }: Suggestion) => (
  <>
    <span className="shrink-0 truncate">{label ?? value}</span>
    <span className="mr-auto truncate text-xs text-muted">{hint}</span>
  </>
)

function RowText({ kind, label, typed, hint }: Row) {
  const Icon = groupIcons[kind] ?? ArrowRight
  return (
    <>
      <Icon className="size-4 shrink-0 text-muted" />
      <span className={`mr-auto truncate ${typed ? 'font-mono text-xs' : ''}`}>{label}</span>
      <span className="shrink-0 truncate font-mono text-2xs text-muted">{hint}</span>
    </>
  )
}

interface PinProps {
  pinned: boolean
  /** Whether it stands for what was typed, and not for a row. */
  wholeLine?: boolean
  hidden?: boolean
  onClick: () => void
}

function PinButton({ pinned, wholeLine, hidden, onClick }: PinProps) {
  const t = useTranslate()
  const title = wholeLine
    ? t(pinned ? 'commandPalette.unpinLine' : 'commandPalette.pinLine')
    : t(pinned ? 'commandPalette.unpin' : 'commandPalette.pin')
  return (
    <button
      type="button"
      tabIndex={wholeLine ? 0 : -1}
      title={title}
      aria-label={title}
      aria-pressed={pinned}
      onClick={event => {
        event.stopPropagation()
        onClick()
      }}
      className={`grid size-7 shrink-0 place-items-center rounded-md text-muted hover:bg-fg/8 hover:text-fg aria-pressed:text-accent [&>svg]:size-3.5 ${hidden && !pinned ? 'opacity-0' : ''}`}
    >
      {pinned ? <PinOff /> : <Pin />}
    </button>
  )
}

function Hints({ completing }: { completing: boolean }) {
  const t = useTranslate()
  const hint = (keys: ReactNode, what: string) => (
    <span className="flex items-center gap-1.5">
      {keys}
      {what}
    </span>
  )
  return (
    <footer className="flex h-9 shrink-0 items-center gap-4 border-t border-edge px-5 text-2xs text-muted">
      {hint(
        <>
          <KeyCap>↑</KeyCap>
          <KeyCap>↓</KeyCap>
        </>,
        t('commandPalette.navigate'),
      )}
      {completing && hint(<KeyCap>tab</KeyCap>, t('commandPalette.complete'))}
      {hint(<KeyCap>↵</KeyCap>, t(completing ? 'commandPalette.run' : 'commandPalette.select'))}
      <span className="ml-auto">{hint(<KeyCap>/</KeyCap>, t('commandPalette.actionsHint'))}</span>
    </footer>
  )
}
