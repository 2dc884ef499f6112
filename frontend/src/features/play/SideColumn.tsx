import { Plus, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { QuickSettingsPicker } from '../../parts/quick-settings/QuickSettingsPicker'
import { pinnedQuickSettings } from '../../parts/quick-settings/registry'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { FeedCards } from './FeedCards'
import { PackDetails } from './PackDetails'
import type { PlayViewProps } from './props'
import { ShareCard } from './sharing'

/** What a player wants at hand beside the big button. */
export function SideColumn(props: PlayViewProps) {
  const { instance, settings, packStatus, busy, onSaveInstance, onOpenSettings, onUpdatePack } = props
  const t = useTranslate()
  const [choosing, setChoosing] = useState(false)
  const choose = () => setChoosing(true)
  const pinned = pinnedQuickSettings(instance)
  return (
    <aside className="menu-scroll flex min-w-0 flex-col gap-4 flex-1 overflow-y-auto pt-5 pr-5 pb-notice">
      <section className="flex flex-col gap-4 rounded-card border border-edge bg-ink-850/92 p-4 shadow-card">
        <header className="-my-1 flex h-7 items-center gap-2">
          <SlidersHorizontal className="size-4 text-accent" />
          <h2 className="mr-auto truncate font-semibold text-fg">{t('instanceSettings.quick.title')}</h2>
          {pinned.length > 0 && (
            <Button variant="quiet" size="sm" title={t('play.customizeTitle')} onClick={choose} className="-mr-2">
              {t('play.customize')}
            </Button>
          )}
        </header>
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
          pinned.map(({ id, label, labelsItself, Control }) => {
            const control = <Control key={id} label={t(label)} {...{ instance, settings, packStatus, onSaveInstance, onOpenSettings, onUpdatePack }} />
            return labelsItself ? (
              control
            ) : (
              <FormField key={id} label={t(label)}>
                {control}
              </FormField>
            )
          })
        )}
        {choosing && <QuickSettingsPicker {...{ instance, onSaveInstance }} onClose={() => setChoosing(false)} />}
      </section>
      <FeedCards {...{ instance, settings }} />
      <ShareCard {...props} />
      <PackDetails {...{ instance, packStatus, busy }} />
    </aside>
  )
}
