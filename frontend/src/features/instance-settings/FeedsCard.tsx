import { Rss } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { FormField, OptionalTextField, ToggleRow } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import type { CardProps } from './card'

export function FeedsCard({ instance, onSaveInstance }: CardProps) {
  const t = useTranslate()
  return (
    <SectionCard title={t('instanceSettings.feeds.title')} icon={<Rss />}>
      <ToggleRow
        label={t('instanceSettings.feeds.showNews')}
        checked={instance.show_news}
        onChange={show_news => onSaveInstance({ show_news })}
      />
      <FormField label={t('instanceSettings.feeds.newsUrl')}>
        <OptionalTextField
          aria-label={t('instanceSettings.feeds.newsUrl')}
          value={instance.news_url}
          onCommit={news_url => onSaveInstance({ news_url })}
          placeholder={t('instanceSettings.feeds.newsPlaceholder')}
        />
      </FormField>
      <ToggleRow
        label={t('instanceSettings.feeds.showPlayers')}
        checked={instance.show_playercount}
        onChange={show_playercount => onSaveInstance({ show_playercount })}
      />
      <FormField label={t('instanceSettings.feeds.playersUrl')}>
        <OptionalTextField
          aria-label={t('instanceSettings.feeds.playersUrl')}
          value={instance.playercount_url}
          onCommit={playercount_url => onSaveInstance({ playercount_url })}
          placeholder={t('instanceSettings.feeds.playersPlaceholder')}
        />
      </FormField>
    </SectionCard>
  )
}
