import { SlidersHorizontal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { Dialog } from '../../ui/Dialog'
import { ToggleRow } from '../../ui/fields'
import { quickSettings } from './registry'

interface Props {
  instance: Instance
  onSaveInstance: (fields: Partial<Instance>) => void
  onClose: () => void
}

export function QuickSettingsPicker({ instance, onSaveInstance, onClose }: Props) {
  const t = useTranslate()
  const pinned = instance.pinned_settings ?? []
  const toggle = (id: string) =>
    onSaveInstance({ pinned_settings: pinned.includes(id) ? pinned.filter(other => other !== id) : [...pinned, id] })
  return (
    <Dialog title={t('quickSettings.title')} icon={<SlidersHorizontal />} onClose={onClose}>
      <p className="mb-4 text-muted">{t('quickSettings.pickerDesc')}</p>
      <div className="flex flex-col gap-3">
        {quickSettings.map(({ id, label, applies }) =>
          applies && !applies(instance) ? null : (
            <ToggleRow key={id} label={t(label)} checked={pinned.includes(id)} onChange={() => toggle(id)} />
          ),
        )}
      </div>
    </Dialog>
  )
}
