import { Check, Copy, Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { fileSrc } from '../../native/files'
import type { SavedSkin } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'
import { modelOf } from './skin'
import { SkinCard, SkinName } from './SkinCard'
import { SkinCardPreview } from './SkinCardPreview'

interface Props {
  skin: SavedSkin
  /** The address of its cape. */
  cape: string | null
  selected: boolean
  canWear: boolean
  onEdit: () => void
  onApply: () => Promise<void>
  onDuplicate: () => Promise<unknown>
  onDelete: () => void
}

const onPoint = 'opacity-0 transition-opacity group-focus-within/card:opacity-100 group-hover/card:opacity-100'

export function SavedSkinCard({ skin, cape, selected, canWear, onEdit, onApply, onDuplicate, onDelete }: Props) {
  const t = useTranslate()
  const tools = (
    <>
      <span className={`absolute top-1.5 left-1.5 flex rounded-control bg-control shadow-card ${onPoint}`}>
        <IconButton icon={<Copy />} title={t('skin.duplicatePreset')} size="sm" onClick={onDuplicate} />
        {!selected && <IconButton icon={<Trash2 />} title={t('skin.deletePreset')} size="sm" danger onClick={onDelete} />}
      </span>
      <span className={`absolute inset-x-1.5 bottom-1.5 flex gap-1.5 ${onPoint}`}>
        <Button size="sm" onClick={onEdit} className="flex-1 px-1!">
          {t('common.edit')}
        </Button>
        <Button
          size="sm"
          variant="primary"
          disabled={!canWear}
          title={canWear ? undefined : t('sidebar.skinsNeedAccount')}
          onClick={onApply}
          className="flex-1 px-1!"
        >
          {t(selected ? 'skin.reapply' : 'skin.apply')}
        </Button>
      </span>
    </>
  )
  return (
    <SkinCard title={skin.name} selected={selected} onClick={onEdit} tools={tools}>
      <SkinCardPreview skin={fileSrc(skin.file)} model={modelOf(skin.model)} cape={cape} />
      <span className="transition-opacity group-focus-within/card:opacity-0 group-hover/card:opacity-0">
        <SkinName>{skin.name}</SkinName>
      </span>
      {selected && (
        <span className="absolute top-2 right-2 flex items-center gap-1 rounded-full bg-ambrel-500 py-0.5 pr-2 pl-1.5 text-2xs font-semibold text-on-accent">
          <Check className="size-3" strokeWidth={3} />
          {t('instances.selected')}
        </span>
      )}
    </SkinCard>
  )
}
