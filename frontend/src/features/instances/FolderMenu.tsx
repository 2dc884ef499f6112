import { Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { InstanceFolder } from '../../native/records'
import { accentPresets } from '../../theme/accent'
import { Button } from '../../ui/Button'
import { CustomColorPicker, Swatch } from '../../ui/colors'
import { TextField, ToggleRow } from '../../ui/fields'
import { Popup, type Anchor } from '../../ui/popup'

interface Props {
  folder: InstanceFolder
  anchor: Anchor
  onChange: (fields: Partial<InstanceFolder>) => void
  onDelete: () => void
  onClose: () => void
}

export function FolderMenu({ folder, anchor, onChange, onDelete, onClose }: Props) {
  const t = useTranslate()
  const { name, color } = folder
  const setColor = (next: string | null) => onChange({ color: next })
  const close = () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // which saves the name
    onClose()
  }
  return (
    <Popup anchor={anchor} align="right" width={224} onClose={close} className="p-3!">
      <div className="flex flex-col gap-3">
        <div onKeyDown={event => event.key === 'Enter' && close()}>
          <TextField
            autoFocus
            value={name}
            aria-label={t('instances.rename')}
            onCommit={text => text.trim() && onChange({ name: text.trim() })}
          />
        </div>
        <ToggleRow
          label={t('instances.launcherDefault')}
          checked={color === null}
          onChange={isDefault => setColor(isDefault ? null : accentPresets[0]!)}
        />
        <div className="grid grid-cols-8 justify-items-center gap-y-2 *:size-5!">
          {accentPresets.map(preset => (
            <Swatch key={preset} color={preset} title={preset} chosen={preset === color} onClick={() => setColor(preset)} />
          ))}
        </div>
        <CustomColorPicker
          selected={color}
          active={color !== null && !accentPresets.includes(color)}
          onPick={setColor}
          storageKey="xqv.folder.custom"
        />
        <Button variant="danger" icon={<Trash2 />} onClick={onDelete}>
          {t('instances.deleteFolder')}
        </Button>
      </div>
    </Popup>
  )
}
