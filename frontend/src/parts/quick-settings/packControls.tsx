import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { isInUse, useOperations } from '../../state/operations'
import { followsSource, workOnPack } from '../../state/packs'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { ConfirmButton } from '../../ui/ConfirmButton'
import { BranchSwitch } from '../pack-source/BranchSwitch'
import { ChangeFlavors } from '../pack-source/ChangeFlavors'
import { useNewerVersion } from '../pack-source/usePackVersion'
import type { QuickSettingProps } from './quickSetting'

const useBusy = (id: string) => useOperations(all => isInUse(all, id))

export function PackActions({ instance, packStatus, onUpdatePack }: QuickSettingProps) {
  const { id, pack } = instance
  const t = useTranslate()
  const newer = useNewerVersion(instance, packStatus)
  const busy = useBusy(id)
  const start = (command: Parameters<typeof workOnPack>[1], begun: TextKey) =>
    workOnPack(id, command).then(
      () => pushToast(t(begun)),
      showError,
    )
  return (
    <div className="flex flex-wrap gap-1.5">
      {followsSource(instance) ? (
        <Button size="sm" disabled={busy} onClick={() => start('sync_modpack', 'quickSettings.checkingUpdates')}>
          {t('quickSettings.update')}
        </Button>
      ) : (
        newer && (
          <Button size="sm" disabled={busy} onClick={() => onUpdatePack(newer.version_id)}>
            {t('quickSettings.updateTo', { version: newer.version_number })}
          </Button>
        )
      )}
      <Button size="sm" disabled={busy} onClick={() => (followsSource(instance) ? start('repair_modpack', 'quickSettings.verifying') : onUpdatePack(null))}>
        {t('quickSettings.verify')}
      </Button>
      {pack.kind === 'packwiz' && (
        <ConfirmButton
          size="sm"
          disabled={busy}
          confirm={t('quickSettings.sure')}
          onConfirm={() => start('reinstall_modpack', 'quickSettings.reinstalling')}
        >
          {t('quickSettings.reinstall')}
        </ConfirmButton>
      )}
    </div>
  )
}

export function PackBranch({ instance }: QuickSettingProps) {
  const t = useTranslate()
  const switched = () => pushToast(t('quickSettings.branchSwitched'), 'success')
  return <BranchSwitch instance={instance} busy={useBusy(instance.id)} onSwitched={switched} />
}

export const PackFlavors = ({ instance }: QuickSettingProps) => (
  <ChangeFlavors instance={instance} busy={useBusy(instance.id)} />
)
