import { ArrowLeft, ArrowRight, Check } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslate } from '../../i18n/TranslationScope'
import { Button } from '../../ui/Button'
import { DialogErrors } from '../../ui/ErrorBanner'
import { useLayer, useOnTop } from '../../ui/layers'
import { BrandLogo } from '../../ui/layout'
import { steps, type StepProps } from './steps'

/** Leads a newcomer through the choices that matter. Each is saved as it is made; only the last step ends the tour. */
export function OnboardingFlow({ onFinish, ...props }: StepProps & { onFinish: () => void }) {
  const t = useTranslate()
  const overlay = useRef<HTMLDivElement>(null)
  const next = useRef<HTMLDivElement>(null)
  const [at, setAt] = useState(0)
  useLayer(true, () => {}) // Escape leaves nothing behind it
  useOnTop(true, overlay)
  useEffect(() => next.current!.querySelector('button')!.focus(), [])

  const { id: step, Content } = steps[at]!
  const first = at === 0
  const last = at === steps.length - 1
  return createPortal(
    <div
      ref={overlay}
      role="dialog"
      aria-modal
      aria-label={t('onboarding.name')}
      tabIndex={-1}
      className="fade-in fixed inset-0 top-7 z-20 grid grid-cols-1 grid-rows-1 place-items-center bg-ink-950 bg-[radial-gradient(60%_45%_at_50%_0%,color-mix(in_oklab,var(--color-ambrel-500)_16%,transparent),transparent)] p-5 outline-none!"
    >
      <section className="flex h-full max-h-[680px] w-full max-w-[640px] flex-col overflow-hidden rounded-dialog border border-edge bg-ink-850 shadow-pop">
        <header className="flex h-14 shrink-0 items-center gap-2.5 border-b border-edge px-6">
          <BrandLogo size={26} />
          <span className="font-brand text-xl font-bold text-fg">Vornick</span>
        </header>
        <DialogErrors />
        <div key={step} className="swap-in menu-scroll flex min-h-0 flex-1 flex-col overflow-y-auto px-8 py-7">
          <Content {...props} />
        </div>
        <footer className="grid h-16 shrink-0 grid-cols-[1fr_auto_1fr] items-center border-t border-edge px-5">
          <div>
            {!first && (
              <Button variant="quiet" icon={<ArrowLeft />} onClick={() => setAt(at - 1)}>
                {t('common.back')}
              </Button>
            )}
          </div>
          <ol className="flex">
            {steps.map(({ id }, index) => (
              <li key={id} className="flex">
                <button
                  type="button"
                  aria-label={t('onboarding.goTo', { number: index + 1 })}
                  aria-current={index === at ? 'step' : undefined}
                  onClick={() => setAt(index)}
                  className="group grid h-8 place-items-center px-1"
                >
                  <span className="h-1.5 w-1.5 rounded-full bg-fg/25 transition-all duration-200 group-hover:bg-fg/50 group-aria-[current]:w-5 group-aria-[current]:bg-ambrel-500" />
                </button>
              </li>
            ))}
          </ol>
          <div ref={next} className="flex justify-end">
            <Button variant="primary" icon={last ? <Check /> : <ArrowRight />} onClick={last ? onFinish : () => setAt(at + 1)}>
              {t(first ? 'onboarding.start' : last ? 'onboarding.finish' : 'common.next')}
            </Button>
          </div>
        </footer>
      </section>
    </div>,
    document.body,
  )
}
