import { Download } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { OptionalComponent } from '../../native/records'
import { SideBadge } from '../../parts/pack-source/FlavorPicker'
import { byName } from '../../parts/pack-source/flavors'
import { BackButton, Button } from '../../ui/Button'
import { ChoiceRow } from '../../ui/ChoiceRow'
import { Portions } from '../../ui/Portions'
import { StepFrame } from '../../ui/StepFrame'

interface Props {
  title: string
  components: OptionalComponent[]
  onBack: () => void
  onConfirm: (ids: string[]) => void
}

/** Lets the user choose the parts of a pack that are not for everybody. */
export function OptionalParts({ title, components, onBack, onConfirm }: Props) {
  const t = useTranslate()
  const [chosen, setChosen] = useState(() => components.filter(one => one.default).map(({ id }) => id))
  const [sorted] = useState(() => byName(components))
  const count = components.length
  return (
    <StepFrame
      lead={<BackButton onClick={onBack} title={t('common.back')} />}
      title={t('optionalMods.title')}
      subtitle={t('optionalMods.subtitle', { title, count })}
      actions={
        <>
          <Button size="sm" variant="quiet" disabled={chosen.length === count} onClick={() => setChosen(components.map(({ id }) => id))}>
            {t('mods.selectAll')}
          </Button>
          <Button size="sm" variant="quiet" disabled={chosen.length === 0} onClick={() => setChosen([])}>
            {t('mods.none')}
          </Button>
        </>
      }
      footer={
        <>
          <span className="mr-auto text-xs text-muted">
            {t('optionalMods.selectedCount', { selected: chosen.length, total: count })}
          </span>
          <Button variant="primary" icon={<Download />} onClick={() => onConfirm(chosen)}>
            {chosen.length === 0 ? t('optionalMods.installNoExtras') : t('optionalMods.installWithExtras', { count: chosen.length })}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-1.5">
        <Portions items={sorted}>
          {({ id, name, side, description }) => {
            const on = chosen.includes(id)
            return (
              <ChoiceRow
                key={id}
                chosen={on}
                onChoose={() => setChosen(on ? chosen.filter(other => other !== id) : [...chosen, id])}
                title={
                  <>
                    <span className="truncate">{name}</span>
                    <SideBadge side={side} />
                  </>
                }
                description={description}
              />
            )
          }}
        </Portions>
      </div>
    </StepFrame>
  )
}
