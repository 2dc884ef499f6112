import type { ReactNode } from 'react'
import { gitHosts, type GitHost } from '../native/links'

interface Props {
  provider: GitHost
  label: string
  token: string
  onChange: (token: string) => void
  /** What to do with it. */
  children: ReactNode
}

/** Where the player pastes an access token of a Git host. */
export const GitTokenField = ({ provider, label, token, onChange, children }: Props) => (
  <div className="flex gap-2">
    <input
      type="password"
      autoComplete="off"
      spellCheck={false}
      value={token}
      placeholder={gitHosts[provider].tokenStart}
      aria-label={label}
      onChange={event => onChange(event.target.value)}
      className="field min-w-0 grow font-mono text-xs"
    />
    {children}
  </div>
)
