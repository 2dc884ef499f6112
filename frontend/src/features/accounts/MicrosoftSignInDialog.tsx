import { TriangleAlert } from 'lucide-react'
import { explain } from '../../i18n/explain'
import { useTranslate } from '../../i18n/TranslationScope'
import type { SignIn } from '../../state/accounts'
import { Button, Spinner } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { MicrosoftLogo } from '../../parts/accounts/MicrosoftLogo'
import { OfflineForm } from '../../parts/accounts/OfflineForm'

interface Props {
  signIn: SignIn
  onRetry: () => void
  onAddOffline: (name: string) => Promise<boolean>
  onClose: () => void
}

/** Closing it does not stop the sign-in, whose next event opens it again. */
export function MicrosoftSignInDialog({ signIn, onRetry, onAddOffline, onClose }: Props) {
  const t = useTranslate()
  const explanation = signIn.status === 'error' ? explain(signIn.error) : undefined
  return (
    <Dialog
      title={t('account.signInMicrosoft')}
      icon={
        <span className="block size-4">
          <MicrosoftLogo />
        </span>
      }
      width={400}
      onClose={onClose}
      onDismiss={(close, way) => (way === 'button' || signIn.status === 'error') && close()}
    >
      {signIn.status === 'error' ? (
        <div className="flex flex-col gap-5">
          <div role="alert" className="flex gap-3 text-soft">
            <TriangleAlert className="mt-0.5 size-4 shrink-0 text-warn" />
            <p className="selectable min-w-0 wrap-break-word">
              {explanation && <strong className="block font-medium text-fg">{t(explanation)}</strong>}
              {signIn.error.message}
            </p>
          </div>
          {/* With that, this launcher cannot sign anybody in. */}
          {signIn.error.code !== 'no-application' && (
            <Button onClick={onRetry}>{t('versionPicker.tryAgain')}</Button>
          )}
          <hr className="border-edge" />
          <OfflineForm onAdd={onAddOffline} autoFocus />
        </div>
      ) : (
        <div role="status" className="flex flex-col items-center gap-4 py-3 text-center text-soft">
          <Spinner className="size-6 text-accent" />
          <p>{t(signIn.status === 'code' ? 'microsoft.codeMessage' : 'microsoft.opening')}</p>
          {signIn.status === 'code' && (
            <>
              <div className="self-stretch rounded-card border border-edge bg-ink-950 px-4 py-3">
                <p className="text-xs text-muted">{t('microsoft.verificationCode')}</p>
                <p className="selectable mt-1 font-mono text-2xl font-semibold tracking-[0.2em] text-fg">{signIn.user_code}</p>
              </div>
              <Button variant="quiet" size="sm" onClick={onRetry}>
                {t('microsoft.openAgain')}
              </Button>
            </>
          )}
        </div>
      )}
    </Dialog>
  )
}
