import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, PageLoader } from '../../native/records'
import { call } from '../../native/transport'
import { loaders } from '../../parts/version-picker/loaders'
import { useSupportedLoaders } from '../../parts/version-picker/useSupportedLoaders'
import { VersionPicker, type VersionStatus } from '../../parts/version-picker/VersionPicker'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { Form } from './Form'

interface Props {
  onCreated: (instance: Instance) => void
}

/** An instance of the player's own: a game version and a mod loader. */
export function CustomTab({ onCreated }: Props) {
  const t = useTranslate()
  const [name, setName] = useState('')
  const [wanted, setWanted] = useState<PageLoader>('vanilla')
  const [mc, setMc] = useState('')
  const [loaderVersion, setLoaderVersion] = useState('stable')
  const [status, setStatus] = useState<VersionStatus>('ok')
  const [creating, setCreating] = useState(false)
  const supported = useSupportedLoaders(mc)
  const missing = (id: PageLoader) => supported !== undefined && !supported.includes(id)
  const loader = missing(wanted) ? 'vanilla' : wanted
  const ready = mc !== '' && status !== 'checking' && status !== 'unavailable' && !creating

  const create = async () => {
    if (!ready) return
    setCreating(true)
    try {
      onCreated(await call('create_custom_instance', { name, minecraftVersion: mc, loader, loaderVersion }))
    } catch (error) {
      showError(error)
      setCreating(false)
    }
  }
  return (
    <Form
      footer={
        <Button variant="primary" busy={creating} disabled={!ready} onClick={() => void create()}>
          {t('addInstance.createInstance')}
        </Button>
      }
    >
      <FormField label={t('addInstance.name')}>
        <input
          autoFocus
          value={name}
          onChange={event => setName(event.target.value)}
          onKeyDown={event => event.key === 'Enter' && void create()}
          placeholder={t('addInstance.namePlaceholder')}
          aria-label={t('addInstance.name')}
          spellCheck={false}
          className="field"
        />
      </FormField>
      <FormField label={t('addInstance.modLoader')}>
        <SegmentedControl
          value={loader}
          onChange={id => {
            setWanted(id)
            setLoaderVersion('stable')
          }}
          options={loaders.map(({ id, label }) =>
            missing(id) ? { id, label, disabled: true, title: t('addInstance.notAvailableFor', { mc }) } : { id, label },
          )}
          className="w-full"
        />
      </FormField>
      <VersionPicker {...{ loader, mc, setMc, loaderVersion, setLoaderVersion }} onStatus={setStatus} />
    </Form>
  )
}
