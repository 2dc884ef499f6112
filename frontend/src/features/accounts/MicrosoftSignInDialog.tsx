import { TriangleAlert } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { SignIn } from '../../state/accounts'
import { Spinner } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'

/** Closing it does not stop the sign-in, whose next event opens it again. */
export function MicrosoftSignInDialog({ signIn, onClose }: { signIn: SignIn; onClose: () => void }) {
  const t = useTranslate()
  return (
    <Dialog title={t('account.signInMicrosoft')} width={400} onClose={onClose} onDismiss={() => {}}>
      <div className="flex flex-col items-center gap-4 py-4 text-center text-soft">
        {signIn.status === 'error' ? (
          <>
            <TriangleAlert className="size-6 text-danger" />
            <p className="selectable">{signIn.message}</p>
          </>
        ) : (
          <>
            <Spinner className="size-6 text-accent" />
            <p>{t(signIn.status === 'code' ? 'microsoft.codeMessage' : 'microsoft.opening')}</p>
          </>
        )}
        {signIn.status === 'code' && (
          <p>
            {t('microsoft.verificationCode')}{' '}
            <span className="selectable font-mono tracking-widest text-fg">{signIn.user_code}</span>
          </p>
        )}
      </div>
    </Dialog>
  )
}
