import { Check, PackageSearch, Plus, UserRound } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { Button } from '../../ui/Button'
import { Landscape } from '../../ui/Landscape'

/** Those of its logo. */
const launcherColors = { hue: 165, chroma: 0.1, sky: 60 }

interface Props {
  accountName: string | null
  onAdd: () => void
  onBrowse: () => void
  onAddAccount: () => void
}

/** What a player without instances sees: the way to the first game. */
export function Welcome({ accountName, onAdd, onBrowse, onAddAccount }: Props) {
  const t = useTranslate()
  return (
    <section className="flex h-full flex-col overflow-y-auto [--ground:var(--color-ink-900)]">
      <Landscape seed="home" colors={launcherColors} columns={170} rows={44} className="min-h-40 w-full flex-1" />
      <div className="mx-auto flex w-full max-w-2xl shrink-0 flex-col items-center px-7 pt-4 pb-12 text-center">
        <h1 className="text-[30px] leading-9 font-semibold tracking-tight text-fg">{t('instances.welcomeTitle')}</h1>
        <p className="mt-2 max-w-md text-base text-balance text-soft">{t('instances.welcomeBody')}</p>
        <ol className="stagger mt-7 grid w-full grid-cols-2 gap-3 text-left">
          <Step number={1} title={t('instances.stepInstance')} text={t('instances.stepInstanceText')}>
            <div className="flex flex-wrap gap-2">
              <Button variant="primary" icon={<PackageSearch />} onClick={onBrowse}>
                {t('instances.browsePacks')}
              </Button>
              <Button icon={<Plus />} onClick={onAdd}>
                {t('instances.newInstance')}
              </Button>
            </div>
          </Step>
          <Step
            number={2}
            done={accountName !== null}
            title={t('instances.stepAccount')}
            text={accountName === null ? t('instances.stepAccountText') : t('instances.stepAccountDone', { name: accountName })}
          >
            <Button icon={<UserRound />} onClick={onAddAccount}>
              {t(accountName === null ? 'instances.addAccount' : 'account.manageAccounts')}
            </Button>
          </Step>
        </ol>
      </div>
    </section>
  )
}

interface StepProps {
  number: number
  done?: boolean
  title: string
  text: string
  children: ReactNode
}

function Step({ number, done, title, text, children }: StepProps) {
  return (
    <li className="flex flex-col items-start rounded-card border border-edge bg-ink-850 p-5 shadow-card">
      <span className="flex items-center gap-2.5 text-base font-semibold text-fg">
        <span
          className={`grid size-6 place-items-center rounded-full text-xs tabular-nums ${done ? 'bg-patina-500/20 text-patina-400' : 'bg-ambrel-500/16 text-accent'}`}
        >
          {done ? <Check size={14} strokeWidth={3} /> : number}
        </span>
        {title}
      </span>
      <span className="mt-2 mb-4 text-muted">{text}</span>
      <div className="mt-auto">{children}</div>
    </li>
  )
}
