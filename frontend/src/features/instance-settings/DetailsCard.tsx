import { NotebookPen, X } from 'lucide-react'
import { useState, type KeyboardEvent } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { FormField, TextArea, TextField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import type { CardProps } from './InstanceSettingsView'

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
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Backspace' && text === '') return onChange(tags.slice(0, -1))
    if (event.key !== 'Enter') return
    const tag = text.trim().toLowerCase()
    if (tag !== '' && !tags.includes(tag)) onChange([...tags, tag])
    setText('')
  }
  return (
    <div className="field flex h-auto min-h-8 flex-wrap items-center gap-1.5 px-1.5 py-1 focus-within:border-ambrel-500">
      {tags.map(tag => (
        <span key={tag} className="flex h-5.5 max-w-full items-center gap-1 rounded-md bg-fg/8 pl-2 text-xs text-soft">
          <span className="truncate">{tag}</span>
          <button
            type="button"
            aria-label={t('instanceSettings.details.removeTag', { tag })}
            onClick={() => onChange(tags.filter(other => other !== tag))}
            className="grid h-full w-5 place-items-center rounded-md text-muted hover:text-danger [&>svg]:size-3"
          >
            <X />
          </button>
        </span>
      ))}
      <input
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={press}
        aria-label={t('instanceSettings.details.addTag')}
        placeholder={t('instanceSettings.details.addTag')}
        spellCheck={false}
        className="h-5.5 min-w-20 flex-1 bg-transparent px-1 outline-none"
      />
    </div>
  )
}
