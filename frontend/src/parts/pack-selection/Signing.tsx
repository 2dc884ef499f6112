import { RotateCw } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { call } from '../../native/transport'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { ConfirmButton } from '../../ui/ConfirmButton'
import { CopyButton } from '../../ui/CopyButton'
import { FormField, ToggleRow } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { Warning } from '../../ui/Warning'
import type { Details } from './draft'

interface Props {
  instanceId: string
  draft: Details
  onChange: (details: Partial<Details>) => void
  canRenewKey: boolean
  hasWeakHashes: boolean
}

const formats = [
  { id: 'signify', label: 'signify' },
  { id: 'ed25519', label: 'ed25519' },
]

/** Lets players' launchers refuse a pack that somebody else has changed. */
export function Signing({ instanceId, draft, onChange, canRenewKey, hasWeakHashes }: Props) {
  const t = useTranslate()
  const { sign, signFormat: format } = draft
  const key = useNative(sign ? `signing-key:${instanceId}:${format}` : null, () => call('unsup_public_key', { instanceId, format }))
  const renew = async () => {
    try {
      await call('regenerate_unsup_key', { instanceId, format })
      await key.reload()
      pushToast(t('instanceSettings.export.modal.keyRegenerated'), 'success')
    } catch (error) {
      showError(error)
    }
  }
  const text = key.value && `public_key=${key.value}`
  return (
    <div className="flex flex-col gap-3 border-t border-edge pt-4">
      <ToggleRow
        label={t('instanceSettings.export.modal.signTitle')}
        description={t('instanceSettings.export.modal.signDesc')}
        checked={sign}
        onChange={on => onChange({ sign: on })}
      />
      {sign && (
        <FormField label={t('instanceSettings.export.modal.publicKey')} hint={canRenewKey && t('instanceSettings.export.modal.signHint')}>
          <div className="flex items-center gap-2">
            <SegmentedControl value={format} onChange={signFormat => onChange({ signFormat })} options={formats} />
            <input
              readOnly
              value={text ?? key.error?.message ?? t('instanceSettings.export.modal.keyLoading')}
              aria-label={t('instanceSettings.export.modal.publicKey')}
              onFocus={event => event.target.select()}
              className="field min-w-0 grow font-mono text-xs"
            />
            {text && <CopyButton text={() => text} />}
            {canRenewKey && (
              <ConfirmButton last icon={<RotateCw />} confirm={t('instanceSettings.export.modal.regenerateConfirm')} onConfirm={renew}>
                {t('instanceSettings.export.modal.regenerate')}
              </ConfirmButton>
            )}
          </div>
        </FormField>
      )}
      {sign && hasWeakHashes && <Warning>{t('instanceSettings.export.modal.signInsecureHash')}</Warning>}
    </div>
  )
}
