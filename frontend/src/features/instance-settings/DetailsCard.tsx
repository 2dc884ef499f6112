import { NotebookPen } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { RemovableChip } from '../../ui/Chip'
import { FormField, TextArea, TextField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import type { CardProps } from './card'

/** The instance's name, which cannot be emptied. As the view's heading it looks like one until it is edited. */
export function NameField({ instance, onSaveInstance, heading }: CardProps & { heading?: boolean }) {
  const t = useTranslate()
  if (heading && instance.featured)
    return <span title={t('instanceSettings.featuredNameLocked')}>{instance.name}</span>
  const rename = (text: string) => {
    const name = text.trim()
    if (name !== '' && name !== instance.name) onSaveInstance({ name })
  }
  return (
    <TextField
      value={instance.name}
      onCommit={rename}
      disabled={instance.featured}
      title={heading ? t('instanceSettings.renameInstance') : undefined}
      aria-label={t('instanceSettings.details.name')}
      className={
        heading
          ? 'h-8 rounded-none border-x-0 border-t-0 bg-transparent px-0 text-2xl font-semibold tracking-tight shadow-none! not-hover:not-focus:border-transparent'
          : 'disabled:opacity-50'
      }
    />
  )
}

export function DetailsCard(card: CardProps) {
  const { instance, onSaveInstance } = card
  const t = useTranslate()
  return (
    <SectionCard title={t('instanceSettings.details.title')} icon={<NotebookPen />}>
      <FormField
        label={t('instanceSettings.details.name')}
        hint={instance.featured && t('instanceSettings.featuredNameLockedHint')}
      >
        <NameField {...card} />
      </FormField>
      <FormField label={t('instanceSettings.details.notes')}>
        <TextArea
          rows={3}
          aria-label={t('instanceSettings.details.notes')}
          value={instance.notes ?? ''}
          onCommit={text => onSaveInstance({ notes: text.trim() || null })}
          placeholder={t('instanceSettings.details.notesPlaceholder')}
        />
      </FormField>
      <FormField label={t('instanceSettings.details.tags')}>
        <Tags tags={instance.tags} onChange={tags => onSaveInstance({ tags })} />
      </FormField>
    </SectionCard>
  )
}

function Tags({ tags, onChange }: { tags: string[]; onChange: (tags: string[]) => void }) {
  const t = useTranslate()
  const [text, setText] = useState('')
  const add = () => {
    const tag = text.trim().toLowerCase()
    if (tag !== '' && !tags.includes(tag)) onChange([...tags, tag])
    setText('')
  }
  const press = (event: KeyboardEvent) => {
    // A key that is held down to empty the field must not go on with what is saved.
    if (event.key === 'Backspace' && text === '' && !event.repeat) onChange(tags.slice(0, -1))
    else if (event.key === 'Escape' && text !== '') setText('')
    else if (event.key === 'Enter' || event.key === ',') add()
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  return (
    <div className="field flex h-auto min-h-8 flex-wrap items-center gap-1.5 px-1.5 py-1 focus-within:border-ambrel-500">
      {tags.map(tag => (
        <RemovableChip key={tag} text={tag} onRemove={() => onChange(tags.filter(other => other !== tag))} />
      ))}
      <input
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={press}
        onBlur={add}
        aria-label={t('instanceSettings.details.addTag')}
        placeholder={t('instanceSettings.details.addTag')}
        spellCheck={false}
        className="h-5.5 min-w-20 flex-1 bg-transparent px-1 outline-none"
      />
    </div>
  )
}
