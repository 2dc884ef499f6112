import { Check } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { FlavorGroup } from '../../native/records'
import { BackButton, Button } from '../../ui/Button'
import { Badge } from '../../ui/Chip'
import { ChoiceRow } from '../../ui/ChoiceRow'
import { MarkdownText } from '../../ui/MarkdownText'
import { Portions } from '../../ui/Portions'
import { StepFrame } from '../../ui/StepFrame'
import { byName, isSwitch, startChoices } from './flavors'

interface Props {
  /** The pack's or the instance's name. */
  title: string
  groups: readonly FlavorGroup[]
  busy?: boolean
  confirmLabel?: string
  onBack: () => void
  /** Gets one id for each group, in the order of `groups`. */
  onConfirm: (ids: string[]) => void
}

/** Lets the user choose among the variants of a pack. Fills its place. */
export function FlavorPicker({ title, groups, busy = false, confirmLabel, onBack, onConfirm }: Props) {
  const t = useTranslate()
  const [chosen, setChosen] = useState(() => startChoices(groups))
  const [rows] = useState(() => byName(groups.map((group, index) => ({ group, index, name: group.name }))))
  return (
    <StepFrame
      lead={<BackButton onClick={onBack} title={t('common.back')} disabled={busy} />}
      title={t('quickSettings.flavors')}
      subtitle={t('flavorPicker.subtitle', { title, count: groups.length })}
      footer={
        <Button variant="primary" icon={<Check />} busy={busy} onClick={() => onConfirm(chosen.filter(Boolean))}>
          {confirmLabel ?? t('mods.install')}
        </Button>
      }
    >
      <div className="flex flex-col gap-3">
        <Portions items={rows}>
          {({ group, index }) => (
            <Group
              key={group.id}
              group={group}
              chosen={chosen[index]!}
              busy={busy}
              onChoose={id => setChosen(chosen.with(index, id))}
            />
          )}
        </Portions>
      </div>
    </StepFrame>
  )
}

interface GroupProps {
  group: FlavorGroup
  chosen: string
  busy: boolean
  onChoose: (id: string) => void
}

function Group({ group, chosen, busy, onChoose }: GroupProps) {
  const [start] = useState(chosen)
  const name = (
    <>
      <span className="truncate">{group.name}</span>
      <SideBadge side={group.side} />
    </>
  )
  const description = (text: string | null) => text && <MarkdownText most={3_000} className="text-xs">{text}</MarkdownText>
  if (isSwitch(group)) {
    const on = chosen === `${group.id}_on`
    return (
      <ChoiceRow
        chosen={on}
        disabled={busy}
        onChoose={() => onChoose(`${group.id}_${on ? 'off' : 'on'}`)}
        title={name}
        description={description(group.description)}
      />
    )
  }
  return (
    <section role="radiogroup" aria-label={group.name} className="rounded-card border border-edge p-3.5">
      <h3 className="mb-2 flex items-center gap-2 text-sm font-semibold text-fg">{name}</h3>
      {description(group.description)}
      <div className="mt-2 flex flex-col gap-1.5">
        <Portions items={group.choices} first={({ id }) => id === start}>
          {choice => (
            <ChoiceRow
              key={choice.id}
              kind="radio"
              chosen={choice.id === chosen}
              disabled={busy}
              onChoose={() => onChoose(choice.id)}
              title={choice.name}
              description={description(choice.description)}
            />
          )}
        </Portions>
      </div>
    </section>
  )
}

/** Says of a part that it is for one side of the game alone. */
export const SideBadge = ({ side }: { side: string }) =>
  side && side !== 'both' ? <Badge>{side}</Badge> : null
