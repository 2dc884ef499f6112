import { closeDialog, openDialog, useUi } from '../state/ui'
import { commandContext } from './commandContext'
import { later } from './later'

const CommandPalette = later(async () => (await import('../commands/CommandPalette')).CommandPalette)

const close = () => closeDialog('palette')

export const openPalette = () => openDialog('palette', <CommandPalette context={commandContext} onClose={close} />)

export const togglePalette = () => (useUi.getState().dialogs.some(({ name }) => name === 'palette') ? close() : openPalette())
