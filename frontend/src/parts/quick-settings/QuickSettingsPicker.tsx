import { Check, SlidersHorizontal } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance } from '../../native/records'
import { Dialog } from '../../ui/Dialog'
import { quickSettingsOf } from './registry'

interface Props {
  instance: Instance
  onSaveInstance: (fields: Partial<Instance>) => void
  onClose: () => void
}

/** Chooses the settings of an instance's play view. Each choice is saved at once; a new one goes to the end. */
export function QuickSettingsPicker({ instance, onSaveInstance, onClose }: Props) {
  const t = useTranslate()
  const pinned = instance.pinned_settings ?? []
  const toggle = (id: string) =>
    onSaveInstance({ pinned_settings: pinned.includes(id) ? pinned.filter(other => other !== id) : [...pinned, id] })
  return (
    <Dialog title={t('quickSettings.title')} icon={<SlidersHorizontal />} width={400} onClose={onClose}>
      <p className="mb-3 text-muted">{t('quickSettings.pickerDesc')}</p>
      <div className="-mx-2 flex flex-col">
        {quickSettingsOf(instance).map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="checkbox"
            aria-checked={pinned.includes(id)}
            onClick={() => toggle(id)}
            className="group flex h-9 items-center gap-3 rounded-control px-2 text-left text-soft transition-colors hover:bg-fg/6 aria-checked:text-fg"
          >
            <span className="grid size-4.5 place-items-center rounded-[5px] border border-fg/25 text-on-accent transition-colors group-aria-checked:border-transparent group-aria-checked:bg-ambrel-500 [&>svg]:size-3 [&>svg]:opacity-0 group-aria-checked:[&>svg]:opacity-100">
              <Check strokeWidth={3.5} />
            </span>
            {t(label)}
          </button>
        ))}
      </div>
    </Dialog>
  )
}
