import type { CommandContext } from '../commands/context'
import { ask } from '../parts/ask'
import { say } from '../state/say'
import { pushToast } from '../state/toasts'
import { Told } from '../state/work'
import { chooseAccount, openLog } from './dialogs'
import { openAbout } from './launcherDialogs'
import { openAddInstance, openPackUpdate, playInstance } from './packDialogs'

async function need(agreed: Promise<boolean>) {
  if (!(await agreed)) throw new Told()
}

/** Gives commands the same actions that the buttons have. */
export const commandContext: CommandContext = {
  toast: message => pushToast(message, 'success'),
  say,
  confirm: question => need(ask(question)),
  play: ({ id }, target) => playInstance(id, target),
  updatePack: openPackUpdate,
  open: dialog => (dialog === 'about' ? openAbout() : openAddInstance()),
  viewLog: openLog,
  chooseAccount: id => need(chooseAccount(id)),
}
