import { Clock, Gamepad2, Globe, HardDrive, KeyRound, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import { curseforgeConsole, hasCurseforgeKey, hasDiscord, hasFeaturedPacks } from '../../native/links'
import type { LauncherSettings } from '../../native/records'
import { call } from '../../native/transport'
import { LanguageMenu } from '../../parts/look/LanguageMenu'
import { openExternal } from '../../state/openExternal'
import { forgetGitToken } from '../../state/shares'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { ConfirmButton } from '../../ui/ConfirmButton'
import { FormField, OptionalTextField, ToggleRow } from '../../ui/fields'
import { InfoRow, SectionCard, TwoColumnLayout } from '../../ui/layout'
import { AppearanceCard } from './AppearanceCard'
import { DownloadsCard } from './DownloadsCard'
import { GitHostCard } from './GitHostCard'
import { resetAll, type SettingsEditor } from './editor'
import { TerminalCard } from './TerminalCard'
import { UpdatesCard } from './UpdatesCard'

interface Props extends SettingsEditor {
  defaults: LauncherSettings | undefined
  onShowChangelog: () => void
  onReplayTour: () => void
}

/** The launcher itself: how it looks, speaks and behaves. */
export function LauncherTab({ defaults, onShowChangelog, onReplayTour, ...editor }: Props) {
  return (
    <>
      <AppearanceCard {...editor} />
      <TwoColumnLayout>
        <UpdatesCard {...editor} onShowChangelog={onShowChangelog} />
        <LanguageCard {...editor} />
        <PlaytimeCard {...editor} />
        {hasDiscord && <DiscordCard {...editor} />}
        {hasFeaturedPacks && <FeaturedCard {...editor} />}
        <CurseForgeCard {...editor} />
        <GitHostCard provider="github" />
        <GitHostCard provider="gitlab" />
        <DownloadsCard {...editor} />
        <TerminalCard />
        <CacheCard />
      </TwoColumnLayout>
      <TourRow onReplay={onReplayTour} />
      <ResetRow {...editor} defaults={defaults} />
    </>
  )
}

function LanguageCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard title={t('settings.language.title')} icon={<Globe />} onReset={reset('locale', 'pseudo_localize')}>
      <FormField label={t('settings.language.display')} hint={t('settings.language.displayHint')}>
        <LanguageMenu value={settings.locale} onChange={locale => save({ locale })} />
      </FormField>
      {(settings.dev_mode || settings.pseudo_localize) && (
        <ToggleRow
          label={t('settings.language.pseudo')}
          description={t('settings.language.pseudoHint')}
          checked={settings.pseudo_localize}
          onChange={pseudo_localize => save({ pseudo_localize })}
        />
      )}
    </SectionCard>
  )
}

function PlaytimeCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard
      title={t('settings.playtime.title')}
      icon={<Clock />}
      onReset={reset('record_playtime', 'show_playtime', 'playtime_in_hours')}
    >
      <ToggleRow
        label={t('settings.playtime.record')}
        checked={settings.record_playtime}
        onChange={record_playtime => save({ record_playtime })}
      />
      <ToggleRow
        label={t('settings.playtime.show')}
        checked={settings.show_playtime}
        onChange={show_playtime => save({ show_playtime })}
      />
      <ToggleRow
        label={t('settings.playtime.hours')}
        checked={settings.playtime_in_hours}
        onChange={playtime_in_hours => save({ playtime_in_hours })}
      />
    </SectionCard>
  )
}

function DiscordCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard title={t('settings.integrations.title')} icon={<Gamepad2 />} onReset={reset('discord_rpc')}>
      <ToggleRow
        label={t('settings.integrations.discord')}
        description={t('settings.integrations.discordHint')}
        checked={settings.discord_rpc}
        onChange={discord_rpc => save({ discord_rpc })}
      />
    </SectionCard>
  )
}

function FeaturedCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard title={t('settings.featured.title')} icon={<Sparkles />} onReset={reset('show_featured')}>
      <ToggleRow
        label={t('settings.featured.show')}
        description={t('settings.featured.showHint')}
        checked={settings.show_featured}
        onChange={show_featured => save({ show_featured })}
      />
    </SectionCard>
  )
}

function CurseForgeCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  return (
    <SectionCard title={t('settings.curseforge.title')} icon={<KeyRound />} onReset={reset('curseforge_api_key')}>
      <FormField label={t('settings.curseforge.key')} hint={t(hasCurseforgeKey ? 'settings.curseforge.keyHint' : 'settings.curseforge.keyNeeded')}>
        <OptionalTextField
          type="password"
          autoComplete="off"
          aria-label={t('settings.curseforge.key')}
          value={settings.curseforge_api_key}
          onCommit={curseforge_api_key => save({ curseforge_api_key })}
          placeholder="$2a$10$…"
          className="font-mono text-xs"
        />
      </FormField>
      <button
        type="button"
        onClick={() => openExternal(curseforgeConsole)}
        className="self-start text-xs text-accent hover:underline"
      >
        {t('settings.curseforge.getKey')}
      </button>
    </SectionCard>
  )
}

function CacheCard() {
  const t = useTranslate()
  const size = useNative('cache-size', () => call('cache_size'))
  const clear = async () => {
    await call('clear_cache').catch(showError)
    await size.reload()
  }
  return (
    <SectionCard title={t('settings.cache.title')} icon={<HardDrive />}>
      <InfoRow label={t('settings.cache.size')} value={size.value === undefined ? '…' : formatBytes(size.value)} />
      <div className="flex items-center gap-4">
        <p className="mr-auto text-2xs text-muted">{t('settings.cache.hint')}</p>
        <Button onClick={clear} disabled={size.value === 0}>
          {t('settings.cache.clear')}
        </Button>
      </div>
    </SectionCard>
  )
}

function TourRow({ onReplay }: { onReplay: () => void }) {
  const t = useTranslate()
  return (
    <ActionRow title={t('settings.tour.title')} hint={t('settings.tour.hint')}>
      <Button title={t('settings.tour.buttonTitle')} onClick={onReplay}>
        {t('settings.tour.button')}
      </Button>
    </ActionRow>
  )
}

function ResetRow({ save, defaults }: Pick<Props, 'save' | 'defaults'>) {
  const t = useTranslate()
  const reset = () => {
    if (defaults) save(resetAll(defaults))
    for (const host of ['github', 'gitlab'] as const) forgetGitToken(host).catch(showError) // the page never has their tokens
  }
  return (
    <ActionRow title={t('settings.resetAll.title')} hint={t('settings.resetAll.hint')}>
      <ConfirmButton
        last
        title={t('settings.resetAll.buttonTitle')}
        disabled={!defaults}
        confirm={t('settings.resetAll.confirm')}
        onConfirm={reset}
      >
        {t('settings.resetAll.button')}
      </ConfirmButton>
    </ActionRow>
  )
}

const ActionRow = ({ title, hint, children }: { title: string; hint: string; children: ReactNode }) => (
  <section className="flex items-center gap-6 rounded-card border border-edge px-5 py-4">
    <div className="mr-auto min-w-0">
      <h2 className="font-semibold text-fg">{title}</h2>
      <p className="text-2xs text-muted">{hint}</p>
    </div>
    <div className="flex gap-2">{children}</div>
  </section>
)
