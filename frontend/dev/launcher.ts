import type { Commands } from '../src/native/commands'

const notes = `## 0.8.0

- **Worlds** can be backed up while you play.
- A [page](https://example.org) of its own for each pack.

### Mended
1. Pictures of old versions show again.
2. \`Vornick help\` lists every command.`

/** What the launcher says of itself; with a web site that knows a newer version, if so wished. */
export function launcherCommands(update: boolean): { [C in keyof Commands]?: (...args: Parameters<Commands[C]>) => unknown } {
  let path: string | null = null
  return {
    app_version: () => '0.7.0',
    update_block_reason: () => (update ? null : 'no web site'),
    check_for_update: () => ({ available: true, version: 'v0.8.0', current_version: '0.7.0', notes }),
    install_update: () => null,
    release_changelog: () => `# Changelog\n\n${notes}\n\n${notes.replace('0.8', '0.7')}`,
    cli_status: () => ({ installed: path !== null, path }),
    install_cli: () => (path = '/home/player/.local/bin/Vornick') + ' - open a new terminal, then run `Vornick <command>`',
    uninstall_cli: () => {
      const removed = path
      path = null
      return removed
    },
  }
}
