export const JvmArgsText = ({ jvmArgs }: { jvmArgs: string[] }) => (
  <span className="selectable block rounded-control bg-ink-950 px-3 py-2 font-mono text-2xs text-soft wrap-anywhere">{jvmArgs.join(' ')}</span>
)
