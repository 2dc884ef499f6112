import { CopyButton } from './CopyButton'

/** An address to pass on. */
export const LinkField = ({ link, label }: { link: string; label: string }) => (
  <div className="flex gap-2">
    <input
      readOnly
      value={link}
      aria-label={label}
      onFocus={event => event.target.select()}
      className="field min-w-0 grow font-mono text-xs"
    />
    {link && <CopyButton text={() => link} />}
  </div>
)
