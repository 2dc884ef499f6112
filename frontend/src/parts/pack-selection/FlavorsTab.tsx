import { CopyPlus, Plus, X } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { FlavorGroupSpec } from '../../native/records'
import { Button, IconButton } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/Dialog'
import { TextField, ToggleRow } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { DescriptionField } from './DescriptionField'
import type { Details, Draft } from './draft'
import { addChoice, addGroup, cleaned, type Choice } from './flavors'
import { Signing } from './Signing'

interface Props {
  instanceId: string
  draft: Draft
  onChange: (details: Partial<Details>) => void
  /** Whether a new signing key can be made here. */
  canRenewKey: boolean
  /** Whether mods come from CurseForge, which has weak checksums only. */
  hasWeakHashes: boolean
}

/** The variants of a pack among which its players choose, and its signature. */
export function FlavorsTab({ instanceId, draft, onChange, canRenewKey, hasWeakHashes }: Props) {
  const t = useTranslate()
  const [leaving, setLeaving] = useState(false)
  const { unsup } = draft
  const { groups, assignments } = draft.flavors
  const setGroups = (groups: readonly FlavorGroupSpec[]) => onChange({ flavors: { groups, assignments: cleaned(assignments, groups) } })
  const switchTo = (on: boolean) => {
    if (on) onChange({ unsup: true })
    else if (losses(draft).length > 0) setLeaving(true)
    else onChange(noFlavors)
  }
  return (
    <div className="menu-scroll flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto pt-1 pr-1 pb-2">
      <ToggleRow label={t('share.editorUnsupTitle')} description={t('share.editorUnsupDesc')} checked={unsup} onChange={switchTo} />
      {unsup && (
        <>
          {groups.length === 0 && <p className="text-xs text-muted">{t('instanceSettings.export.modal.flavorGroupsEmpty')}</p>}
          {groups.map((group, index) => (
            <Group
              key={index} // its id comes from its name, while that is being typed
              group={group}
              onChange={changed => setGroups(groups.with(index, changed))}
              onAddChoice={() => setGroups(groups.with(index, addChoice(group, groups)))}
              onRemove={() => setGroups(groups.toSpliced(index, 1))}
            />
          ))}
          <Button icon={<CopyPlus />} onClick={() => setGroups(addGroup(groups))} className="self-start">
            {t('instanceSettings.export.modal.addGroup')}
          </Button>
          <Signing {...{ instanceId, draft, onChange, canRenewKey, hasWeakHashes }} />
        </>
      )}
      {leaving && (
        <LossDialog
          title={t('instanceSettings.export.modal.flavorsOffTitle')}
          body={t('instanceSettings.export.modal.flavorsOffBody')}
          losses={losses(draft)}
          onConfirm={() => onChange(noFlavors)}
          onClose={() => setLeaving(false)}
        />
      )}
    </div>
  )
}

export const noFlavors = { unsup: false, sign: false, flavors: { groups: [], assignments: {} } } satisfies Partial<Details>

type Loss = { key: 'lostFlavors'; count: number } | { key: 'lostSigning' | 'lostAuthor' }

/** What goes with the flavours. */
export const losses = ({ unsup, flavors: { groups }, sign }: Details): Loss[] => [
  ...(unsup && groups.length > 0 ? [{ key: 'lostFlavors' as const, count: groups.length }] : []),
  ...(unsup && sign ? [{ key: 'lostSigning' as const }] : []),
]

interface LossProps {
  title: string
  /** Introduces what is lost. */
  body: string
  losses: Loss[]
  onConfirm: () => void
  onClose: () => void
}

/** Asks before work is thrown away that another kind of pack has no place for. */
export function LossDialog({ title, body, losses, onConfirm, onClose }: LossProps) {
  const t = useTranslate()
  return (
    <ConfirmDialog
      title={title}
      confirm={t('instanceSettings.export.modal.switchConfirm')}
      cancel={t('instanceSettings.export.modal.cancelKeep')}
      onConfirm={onConfirm}
      onClose={onClose}
    >
      {body}
      {losses.map(({ key, ...vars }) => (
        <span key={key} className="block text-fg">
          • {t(`instanceSettings.export.modal.${key}`, vars)}
        </span>
      ))}
    </ConfirmDialog>
  )
}

interface GroupProps {
  group: FlavorGroupSpec
  onChange: (group: FlavorGroupSpec) => void
  onAddChoice: () => void
  onRemove: () => void
}

const sides = ['both', 'client'] as const

function Group({ group, onChange, onAddChoice, onRemove }: GroupProps) {
  const t = useTranslate()
  const change = (fields: Partial<FlavorGroupSpec>) => onChange({ ...group, ...fields })
  return (
    <section aria-label={group.name || group.id} className="flex flex-col gap-2.5 rounded-card border border-edge p-3.5">
      <div className="flex items-center gap-2">
        <Name value={group.name} onCommit={name => change({ name })} label={t('instanceSettings.export.modal.groupNamePlaceholder')} />
        <SegmentedControl
          size="sm"
          value={group.side === 'client' ? 'client' : 'both'}
          onChange={side => change({ side })}
          options={sides.map(id => ({ id, label: t(`instanceSettings.export.modal.side_${id}`) }))}
        />
        <IconButton
          icon={<X />}
          title={group.name ? t('ui.removeNamed', { name: group.name }) : t('instanceSettings.export.modal.removeGroup')}
          size="sm"
          danger
          onClick={onRemove}
        />
      </div>
      <DescriptionField
        rich
        value={group.description}
        onChange={description => change({ description })}
        placeholder={t('instanceSettings.export.modal.groupDescPlaceholder')}
      />
      <div role="radiogroup" aria-label={t('instanceSettings.export.modal.defaultChoice')} className="flex flex-col gap-1.5">
        {group.choices.map((choice, index) => (
          <ChoiceLine
            key={index}
            choice={choice}
            isDefault={index === 0}
            onChange={fields => change({ choices: group.choices.with(index, { ...choice, ...fields }) })}
            onMakeDefault={() => change({ choices: inOrder([choice, ...group.choices.toSpliced(index, 1)]) })}
            onRemove={group.choices.length > 2 ? () => change({ choices: inOrder(group.choices.toSpliced(index, 1)) }) : undefined}
          />
        ))}
      </div>
      <Button variant="quiet" size="sm" icon={<Plus />} onClick={onAddChoice} className="self-start">
        {t('instanceSettings.export.modal.addChoice')}
      </Button>
    </section>
  )
}

/** Players start with a group's first choice: a pack has no other way to say which. */
const inOrder = (choices: Choice[]) => choices.map((choice, index) => ({ ...choice, default: index === 0 }))

interface ChoiceProps {
  choice: Choice
  isDefault: boolean
  onChange: (fields: Partial<Choice>) => void
  onMakeDefault: () => void
  onRemove: (() => void) | undefined
}

function ChoiceLine({ choice, isDefault, onChange, onMakeDefault, onRemove }: ChoiceProps): ReactNode {
  const t = useTranslate()
  return (
    <div className="flex items-center gap-2">
      <button
        type="button"
        role="radio"
        aria-checked={isDefault}
        aria-label={choice.name || t('instanceSettings.export.modal.defaultChoice')}
        title={t('instanceSettings.export.modal.defaultChoice')}
        onClick={onMakeDefault}
        className="size-4.5 shrink-0 rounded-full border border-fg/35 bg-control transition-all aria-checked:border-[5px] aria-checked:border-ambrel-500 aria-checked:bg-on-accent"
      />
      <Name value={choice.name} onCommit={name => onChange({ name })} label={t('instanceSettings.export.modal.choiceNamePlaceholder')} />
      <DescriptionField
        rich
        value={choice.description}
        onChange={description => onChange({ description })}
        placeholder={t('instanceSettings.export.modal.choiceDescPlaceholder')}
      />
      <IconButton
        icon={<X />}
        title={choice.name ? t('ui.removeNamed', { name: choice.name }) : t('instanceSettings.export.modal.removeChoice')}
        size="sm"
        danger
        disabled={!onRemove}
        onClick={() => onRemove?.()}
      />
    </div>
  )
}

const Name = ({ value, onCommit, label }: { value: string; onCommit: (name: string) => void; label: string }) => (
  <span className="w-44 shrink-0 grow">
    <TextField value={value} onCommit={onCommit} placeholder={label} aria-label={label} />
  </span>
)
