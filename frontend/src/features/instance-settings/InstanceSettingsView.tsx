import { Trash2 } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Account } from '../../native/records'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { BackButton } from '../../ui/Button'
import { ConfirmButton } from '../../ui/ConfirmButton'
import { InstanceIcon } from '../../ui/instancePictures'
import { SectionCard, TwoColumnLayout, View } from '../../ui/layout'
import { AccountCard } from './AccountCard'
import { AutoJoinCard, useJoinTargets } from './AutoJoinCard'
import { BrandingCard } from './BrandingCard'
import type { CardProps } from './card'
import { DetailsCard, NameField } from './DetailsCard'
import { FeedsCard } from './FeedsCard'
import { CommandsCard, GameWindowCard, MemoryCard } from './GameCards'
import { JavaCard, JvmCard } from './JavaCards'
import { ModpackCard, type ModpackCardProps } from './ModpackCard'
import { QuickSettingsCard } from './QuickSettingsCard'
import { ExportCard, SharingCard } from './SharingCards'
import { VersionCard } from './VersionCard'

export interface InstanceSettingsViewProps extends CardProps {
  accounts: Account[]
  /** Whether its files are in use: by its game, or by something that changes them. */
  inUse: boolean
  /** What the modpack of the instance is doing, and what can be done with it. */
  modpack: Omit<ModpackCardProps, 'instance' | 'inUse'>
  onBack: () => void
  onShare: () => void
  /** Opens the export, with a saved setup if one is named. */
  onExport: (configId?: string) => void
  /** Deletes the instance and leaves the view; rejects when it cannot. */
  onDelete: () => Promise<void>
}

export function InstanceSettingsView(props: InstanceSettingsViewProps) {
  const { instance, settings, accounts, modpack, onBack, onSaveInstance, onDelete } = props
  const t = useTranslate()
  const joinTargets = useJoinTargets(instance.id)
  const card = { instance, settings, onSaveInstance }
  const { featured, pack } = instance
  return (
    <View
      narrow
      title={<NameField {...card} heading />}
      subtitle={t('instanceSettings.subtitle')}
      lead={
        <>
          <BackButton onClick={onBack} title={t('common.back')} />
          <InstanceIcon value={instance.icon} seed={instance.id} size={44} />
        </>
      }
    >
      <TwoColumnLayout>
        <DetailsCard {...card} />
        {!featured && <SharingCard instance={instance} onShare={props.onShare} />}
        <ExportCard instance={instance} onShare={props.onShare} onExport={props.onExport} />
        {(pack.kind === 'none' || !instance.modpack_locked) && (
          <VersionCard key={JSON.stringify([instance.minecraft_version, instance.loader, instance.loader_version])} {...card} />
        )}
        {pack.kind !== 'none' && <ModpackCard {...modpack} instance={instance} inUse={props.inUse} />}
        <AccountCard {...card} accounts={accounts} />
        {(joinTargets.known || instance.auto_join) && <AutoJoinCard {...card} targets={joinTargets} />}
        <MemoryCard {...card} />
        <QuickSettingsCard {...card} />
        <JavaCard {...card} />
        <JvmCard {...card} />
        <GameWindowCard {...card} />
        <CommandsCard {...card} />
        {!featured && <BrandingCard {...card} />}
        {(featured || pack.kind === 'packwiz') && <FeedsCard {...card} />}
        {!featured && <DangerCard inUse={props.inUse} onDelete={onDelete} />}
      </TwoColumnLayout>
    </View>
  )
}

function DangerCard({ inUse, onDelete }: Pick<InstanceSettingsViewProps, 'inUse' | 'onDelete'>) {
  const t = useTranslate()
  const remove = async () => {
    try {
      await onDelete()
      pushToast(t('instanceSettings.danger.deletedToast'))
    } catch (error) {
      showError(error)
    }
  }
  return (
    <SectionCard title={t('instanceSettings.danger.title')} icon={<Trash2 className="text-danger" />}>
      <p className="text-xs text-muted">{t(inUse ? 'instanceSettings.danger.inUse' : 'instanceSettings.danger.desc')}</p>
      <div className="flex gap-2">
        <ConfirmButton variant="danger" disabled={inUse} confirm={t('instanceSettings.danger.confirmDelete')} onConfirm={remove}>
          {t('instanceSettings.danger.deleteInstance')}
        </ConfirmButton>
      </div>
    </SectionCard>
  )
}
