import { LogIn } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { QuickPlay, ServerEntry, WorldInfo } from '../../native/records'
import { call } from '../../native/transport'
import { useNative } from '../../state/useNative'
import { FormField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'
import { Warning } from '../../ui/Warning'
import type { CardProps } from './card'

interface JoinTargets {
  worlds: WorldInfo[]
  servers: ServerEntry[]
  loading: boolean
  /** Whether the worlds or the servers could be read. */
  known: boolean
}

export function useJoinTargets(instanceId: string): JoinTargets {
  const worlds = useNative(`worlds:${instanceId}`, () => call('list_worlds', { instanceId }))
  const servers = useNative(`servers:${instanceId}`, () => call('list_servers', { instanceId }))
  return {
    worlds: worlds.value ?? [],
    servers: servers.value ?? [],
    loading: worlds.loading || servers.loading,
    known: worlds.value !== undefined || servers.value !== undefined,
  }
}

const valueOf = (target: QuickPlay) => (target.kind === 'world' ? `world:${target.folder}` : `server:${target.ip}`)

export function AutoJoinCard({ instance, targets, onSaveInstance }: CardProps & { targets: JoinTargets }) {
  const t = useTranslate()
  const choices: { target: QuickPlay; label: string }[] = [
    ...targets.worlds.map(({ folder, name }) => ({
      target: { kind: 'world' as const, folder },
      label: `${t('instanceSettings.autoJoin.worldPrefix')} ${name}`,
    })),
    ...targets.servers.map(({ ip, name }) => ({
      target: { kind: 'server' as const, ip },
      label: `${t('instanceSettings.autoJoin.serverPrefix')} ${name || ip}`,
    })),
  ]
  const find = (value: string) => choices.find(choice => valueOf(choice.target) === value)?.target ?? null
  const chosen = instance.auto_join ? valueOf(instance.auto_join) : ''
  return (
    <SectionCard title={t('instanceSettings.autoJoin.title')} icon={<LogIn />}>
      <FormField label={t('instanceSettings.autoJoin.target')} hint={t('instanceSettings.autoJoin.hint')}>
        <SelectMenu
          label={t('instanceSettings.autoJoin.target')}
          value={chosen}
          onChange={value => onSaveInstance({ auto_join: find(value) })}
          options={[
            { value: '', label: t('instanceSettings.autoJoin.none') },
            ...choices.map(({ target, label }) => ({ value: valueOf(target), label })),
          ]}
          loading={targets.loading}
        />
      </FormField>
      {chosen && !targets.loading && !find(chosen) && <Warning>{t('instanceSettings.autoJoin.missing')}</Warning>}
    </SectionCard>
  )
}
