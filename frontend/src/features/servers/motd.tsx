import type { CSSProperties, ReactNode } from 'react'

const colors = ['#000000', '#0000aa', '#00aa00', '#00aaaa', '#aa0000', '#aa00aa', '#ffaa00', '#aaaaaa', '#555555', '#5555ff', '#55ff55', '#55ffff', '#ff5555', '#ff55ff', '#ffff55', '#ffffff']

interface Run {
  text: string
  color: string | null
  bold?: boolean
  italic?: boolean
  underlined?: boolean
  struck?: boolean
}

/** Cuts a message of the day at its codes: "§" and a letter, or "§#" and six digits. */
export function motdRuns(motd: string): Run[] {
  const runs: Run[] = []
  let run: Run = { text: '', color: null }
  const begin = (next: Omit<Run, 'text'>) => {
    if (run.text) runs.push(run)
    run = { ...next, text: '' }
  }
  for (let at = 0; at < motd.length; at++) {
    const code = motd[at + 1]?.toLowerCase()
    if (motd[at] !== '§' || code === undefined) {
      run.text += motd[at]
      continue
    }
    at++
    const color = /^[0-9a-f]$/.test(code) && colors[parseInt(code, 16)]
    if (color) begin({ color })
    else if (code === '#' && motd.length > at + 6) {
      begin({ color: motd.slice(at, at + 7) })
      at += 6
    } else if (code === 'l') begin({ ...run, bold: true })
    else if (code === 'o') begin({ ...run, italic: true })
    else if (code === 'n') begin({ ...run, underlined: true })
    else if (code === 'm') begin({ ...run, struck: true })
    else if (code === 'r') begin({ color: null })
  }
  begin({ color: null })
  return runs
}

const styleOf = ({ color, bold, italic, underlined, struck }: Run): CSSProperties => ({
  ...(color && { color }),
  ...(bold && { fontWeight: 700 }),
  ...(italic && { fontStyle: 'italic' }),
  ...((underlined || struck) && { textDecoration: [underlined && 'underline', struck && 'line-through'].filter(Boolean).join(' ') }),
})

export const formatMotd = (motd: string): ReactNode =>
  motdRuns(motd).map((run, index) => (
    <span key={index} style={styleOf(run)}>
      {run.text}
    </span>
  ))
