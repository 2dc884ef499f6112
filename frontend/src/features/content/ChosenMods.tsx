import { Power, PowerOff, RefreshCw, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstalledMod } from '../../native/records'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/Dialog'
import type { Selection } from '../../ui/selection'
import { SelectionBar } from '../../ui/SelectionBar'
import { isUpdatable } from './content'
import type { useContentActions } from './useContentActions'

interface Props {
  selection: Selection
  chosen: InstalledMod[]
  /** Whether the pack's content may be switched off. */
  packIsOpen: boolean
  act: ReturnType<typeof useContentActions>
  /** Looks for newer versions of these. */
  onUpdate: (mods: InstalledMod[]) => void
}

/** What can be done with the chosen rows; each button takes those that it may change. */
export function ChosenMods({ selection, chosen, packIsOpen, act, onUpdate }: Props) {
  const t = useTranslate()
  const [removing, setRemoving] = useState<InstalledMod[]>()
  const own = chosen.filter(mod => !mod.managed)
  const remove = (mods: InstalledMod[]) => {
    selection.clear() // else one that is installed again is chosen
    return act.remove(mods)
  }
  const switchable = packIsOpen ? chosen : own
  const updatable = chosen.filter(isUpdatable)
  const off = switchable.filter(mod => !mod.enabled)
  const on = switchable.filter(mod => mod.enabled)
  return (
    <>
      <SelectionBar selection={selection}>
        <Button size="sm" icon={<Power />} disabled={off.length === 0} onClick={() => act.setEnabled(off, true)}>
          {t('mods.enable')}
        </Button>
        <Button size="sm" icon={<PowerOff />} disabled={on.length === 0} onClick={() => act.setEnabled(on, false)}>
          {t('mods.disable')}
        </Button>
        <Button size="sm" icon={<RefreshCw />} disabled={updatable.length === 0} busy={act.updating} onClick={() => onUpdate(updatable)}>
          {t('addContent.update')}
        </Button>
        <Button size="sm" variant="danger" icon={<Trash2 />} disabled={own.length === 0} onClick={() => (own.length > 1 ? setRemoving(own) : remove(own))}>
          {t('common.remove')}
        </Button>
      </SelectionBar>
      {removing && (
        <ConfirmDialog
          title={t('mods.removeTitle', { count: removing.length })}
          confirm={t('common.remove')}
          danger
          onConfirm={() => void remove(removing)}
          onClose={() => setRemoving(undefined)}
        >
          {t('mods.removeBody')}
        </ConfirmDialog>
      )}
    </>
  )
}
