import { closeDialog, openDialog, useUi } from '../state/ui'
import { commandContext } from './commandContext'
import { later } from './later'

const load = async () => (await import('../commands/CommandPalette')).CommandPalette
const CommandPalette = later(load)

/** Reads the palette's code ahead: who presses Ctrl K types on at once. */
export const expectPalette = () => void load().catch(() => {})

const close = () => closeDialog('palette')

export const openPalette = () => openDialog('palette', <CommandPalette context={commandContext} onClose={close} />)

export const togglePalette = () => (useUi.getState().dialogs.some(({ name }) => name === 'palette') ? close() : openPalette())
