import { Plus, SlidersHorizontal, StickyNote } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { QuickSettingsPicker } from '../quick-settings/QuickSettingsPicker'
import { pinnedQuickSettings } from '../quick-settings/registry'
import type { PlayViewProps } from './PlayView'

/** What a player wants at hand beside the big button. */
export function SideColumn(props: PlayViewProps) {
  const { instance } = props
  const t = useTranslate()
  const showNotes = instance.notes && !instance.pinned_settings?.includes('notes')
  return (
    <aside className="flex min-w-0 flex-1 flex-col gap-3 overflow-y-auto py-5 pr-5">
      <QuickSettingsCard {...props} />
      {showNotes && (
        <Card icon={<StickyNote />} title={t('instanceSettings.details.notes')}>
          <p className="selectable text-soft wrap-anywhere whitespace-pre-wrap">{instance.notes}</p>
        </Card>
      )}
    </aside>
  )
}

function QuickSettingsCard({ instance, settings, onSaveInstance, onOpenSettings }: PlayViewProps) {
  const t = useTranslate()
  const [choosing, setChoosing] = useState(false)
  const choose = () => setChoosing(true)
  const pinned = pinnedQuickSettings(instance)
  return (
    <Card
      icon={<SlidersHorizontal />}
      title={t('instanceSettings.quick.title')}
      action={
        pinned.length > 0 && (
          <Button variant="quiet" size="sm" title={t('play.customizeTitle')} onClick={choose} className="-mr-2">
            {t('play.customize')}
          </Button>
        )
      }
    >
      {pinned.length === 0 ? (
        <button
          type="button"
          onClick={choose}
          className="flex items-center gap-3 rounded-control border border-dashed border-fg/20 p-3 text-left text-xs text-muted transition-colors hover:border-ambrel-500/60 hover:text-fg"
        >
          <Plus className="size-4 shrink-0" />
          {t('play.pinHint')}
        </button>
      ) : (
        pinned.map(({ id, label, Control }) => (
          <FormField key={id} label={t(label)}>
            <Control label={t(label)} {...{ instance, settings, onSaveInstance, onOpenSettings }} />
          </FormField>
        ))
      )}
      {choosing && <QuickSettingsPicker {...{ instance, onSaveInstance }} onClose={() => setChoosing(false)} />}
    </Card>
  )
}

interface CardProps {
  icon: ReactNode
  title: string
  action?: ReactNode
  children: ReactNode
}

const Card = ({ icon, title, action, children }: CardProps) => (
  <section className="flex flex-col gap-4 rounded-card border border-edge bg-ink-850/92 p-4 shadow-card">
    <header className="-my-1 flex h-7 items-center gap-2">
      <span className="text-accent [&>svg]:size-4">{icon}</span>
      <h2 className="mr-auto truncate font-semibold text-fg">{title}</h2>
      {action}
    </header>
    {children}
  </section>
)
