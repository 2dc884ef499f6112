import { Check, CircleCheck, Download, Gamepad2, Languages, MemoryStick, Palette, Sparkles, UserRound } from 'lucide-react'
import type { ComponentType, ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { availableLanguages, type TextKey } from '../../i18n/translate'
import { hasDiscord, hasFeaturedPacks } from '../../native/links'
import type { AccountStore, LauncherSettings } from '../../native/records'
import { MicrosoftLogo } from '../../parts/accounts/MicrosoftLogo'
import { OfflineForm } from '../../parts/accounts/OfflineForm'
import { LanguageMenu } from '../../parts/look/LanguageMenu'
import { ThemePicker } from '../../parts/look/ThemePicker'
import { themeAccent } from '../../theme/themes'
import { Button } from '../../ui/Button'
import { AccentPicker } from '../../ui/colors'
import { FormField, ToggleRow } from '../../ui/fields'
import { BrandLogo } from '../../ui/layout'

export interface StepProps {
  settings: LauncherSettings
  accounts: AccountStore
  onPatch: (fields: Partial<LauncherSettings>) => void
  onMicrosoftLogin: () => void
  /** Answers whether the account was added. */
  onAddOffline: (name: string) => Promise<boolean>
  onOpenImport: () => void
}

interface FrameProps {
  icon?: ReactNode
  /** In place of the icon in its tile. */
  picture?: ReactNode
  title: TextKey
  text: TextKey
  wide?: boolean
  children?: ReactNode
}

function Frame({ icon, picture, title, text, wide, children }: FrameProps) {
  const t = useTranslate()
  return (
    <div className="my-auto flex flex-col items-center text-center">
      {picture ?? (
        <span className="grid size-14 shrink-0 place-items-center rounded-2xl border border-edge bg-control text-accent shadow-card [&>svg]:size-6">
          {icon}
        </span>
      )}
      <h1 className="mt-4 text-2xl font-semibold tracking-tight text-fg">{t(title)}</h1>
      <p className="mt-1.5 max-w-md text-balance text-soft">{t(text)}</p>
      {children && <div className={`mt-5 flex w-full flex-col gap-4 text-left ${wide ? '' : 'max-w-[420px]'}`}>{children}</div>}
    </div>
  )
}

const Note = ({ children }: { children: ReactNode }) => <p className="text-center text-2xs text-muted">{children}</p>

const Hello = () => <Frame picture={<BrandLogo size={72} />} title="onboarding.helloTitle" text="onboarding.helloText" />

const Language = ({ settings, onPatch }: StepProps) => (
  <Frame icon={<Languages />} title="settings.language.title" text="onboarding.languageText">
    <LanguageMenu value={settings.locale} onChange={locale => onPatch({ locale })} />
  </Frame>
)

function Look({ settings, onPatch }: StepProps) {
  const t = useTranslate()
  return (
    <Frame icon={<Palette />} wide title="onboarding.lookTitle" text="onboarding.lookText">
      <ThemePicker value={settings.theme} onChange={theme => onPatch({ theme, accent_color: themeAccent(theme) })} />
      <FormField label={t('settings.appearance.accent')}>
        <AccentPicker value={settings.accent_color} onChange={accent_color => onPatch({ accent_color })} />
      </FormField>
      <ToggleRow
        label={t('settings.appearance.highContrast')}
        description={t('onboarding.contrastHint')}
        checked={settings.high_contrast}
        onChange={high_contrast => onPatch({ high_contrast })}
      />
    </Frame>
  )
}

function Import({ onOpenImport }: StepProps) {
  const t = useTranslate()
  return (
    <Frame icon={<Download />} title="onboarding.importTitle" text="onboarding.importText">
      <Button size="lg" icon={<Download />} onClick={onOpenImport}>
        {t('onboarding.import')}
      </Button>
      <Note>{t('onboarding.importLater')}</Note>
    </Frame>
  )
}

function Featured({ settings, onPatch }: StepProps) {
  const t = useTranslate()
  return (
    <Frame icon={<Sparkles />} title="settings.featured.title" text="onboarding.featuredText">
      <ToggleRow
        label={t('onboarding.featuredShow')}
        description={t('onboarding.featuredHint')}
        checked={settings.show_featured}
        onChange={show_featured => onPatch({ show_featured })}
      />
    </Frame>
  )
}

/** Half of the computer's memory, where it can be told. */
const recommended = Math.min(Math.max(Math.round(((navigator as { deviceMemory?: number }).deviceMemory ?? 8) / 2), 2), 8)

function Memory({ settings, onPatch }: StepProps) {
  const t = useTranslate()
  const chosen = settings.default_max_memory_mb / 1024
  return (
    <Frame icon={<MemoryStick />} title="onboarding.memoryTitle" text="onboarding.memoryText">
      <div className="grid grid-cols-2 gap-2.5">
        {[2, 4, 6, 8].map(gb => (
          <button
            key={gb}
            type="button"
            aria-pressed={gb === chosen}
            onClick={() => onPatch({ default_max_memory_mb: gb * 1024, default_min_memory_mb: Math.min(settings.default_min_memory_mb, gb * 1024) })}
            className="pressable flex h-16 flex-col items-center justify-center rounded-card border border-edge bg-control text-lg font-semibold text-fg transition-colors hover:bg-ink-700 aria-pressed:border-ambrel-500 aria-pressed:bg-ambrel-500/10"
          >
            {gb} GB
            {gb === recommended && <span className="text-2xs font-medium text-accent">{t('onboarding.recommended')}</span>}
          </button>
        ))}
      </div>
    </Frame>
  )
}

function Discord({ settings, onPatch }: StepProps) {
  const t = useTranslate()
  return (
    <Frame icon={<Gamepad2 />} title="settings.integrations.discord" text="onboarding.discordText">
      <ToggleRow
        label={t('settings.integrations.discord')}
        description={t('onboarding.discordHint')}
        checked={settings.discord_rpc}
        onChange={discord_rpc => onPatch({ discord_rpc })}
      />
    </Frame>
  )
}

function SignIn({ accounts: { accounts }, onMicrosoftLogin, onAddOffline }: StepProps) {
  const t = useTranslate()
  return (
    <Frame icon={<UserRound />} title="onboarding.signInTitle" text="onboarding.signInText">
      {accounts.length > 0 && (
        <ul className="flex flex-col gap-1.5">
          {accounts.map(({ id, username, kind }) => (
            <li key={id} className="flex h-10 items-center gap-2.5 rounded-control border border-patina-500/30 bg-patina-500/10 px-3">
              <Check className="size-4 text-patina-400" />
              <span className="mr-auto truncate font-medium text-fg">{username}</span>
              <span className="text-2xs text-muted">{t(kind === 'offline' ? 'account.offlineAccount' : 'account.microsoft')}</span>
            </li>
          ))}
        </ul>
      )}
      <Button size="lg" icon={<MicrosoftLogo />} onClick={onMicrosoftLogin}>
        {t(accounts.some(({ kind }) => kind === 'microsoft') ? 'onboarding.another' : 'account.signInMicrosoft')}
      </Button>
      <OfflineForm onAdd={onAddOffline} />
      {accounts.length === 0 && <Note>{t('onboarding.signInLater')}</Note>}
    </Frame>
  )
}

const Done = () => (
  <Frame picture={<CircleCheck className="size-16 text-patina-400" strokeWidth={1.5} />} title="onboarding.doneTitle" text="onboarding.doneText" />
)

/** Those about what this launcher has. */
export const steps: { id: string; Content: ComponentType<StepProps> }[] = [
  { id: 'welcome', Content: Hello },
  ...(availableLanguages.length > 1 ? [{ id: 'language', Content: Language }] : []),
  { id: 'theme', Content: Look },
  { id: 'import', Content: Import },
  ...(hasFeaturedPacks ? [{ id: 'featured', Content: Featured }] : []),
  { id: 'ram', Content: Memory },
  ...(hasDiscord ? [{ id: 'rpc', Content: Discord }] : []),
  { id: 'signin', Content: SignIn },
  { id: 'done', Content: Done },
]
