import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { Instance, PageLoader } from '../../native/records'
import { call, errorText } from '../../native/transport'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { loaders } from '../version-picker/loaders'
import { VersionPicker, type VersionStatus } from '../version-picker/VersionPicker'

export interface AddInstanceDialogProps {
  onClose: () => void
  onCreated: (instance: Instance) => void
  onError: (text: string) => void
}

export function AddInstanceDialog({ onClose, onCreated, onError }: AddInstanceDialogProps) {
  const t = useTranslate()
  const [name, setName] = useState('')
  const [loader, setLoader] = useState<PageLoader>('vanilla')
  const [mc, setMc] = useState('')
  const [loaderVersion, setLoaderVersion] = useState('stable')
  const [status, setStatus] = useState<VersionStatus>('ok')

  const create = () =>
    call('create_custom_instance', { name, minecraftVersion: mc, loader, loaderVersion }).then(onCreated, error =>
      onError(errorText(error)),
    )
  return (
    <Dialog
      title={t('addInstance.newInstance')}
      icon={<Plus />}
      width={560}
      onClose={onClose}
      className="flex flex-col gap-5 p-5"
      footer={
        <Button
          variant="primary"
          onClick={create}
          disabled={mc === '' || status === 'checking' || status === 'unavailable'}
        >
          {t('addInstance.createInstance')}
        </Button>
      }
    >
      <FormField label={t('addInstance.name')}>
        <input
          autoFocus
          value={name}
          onChange={event => setName(event.target.value)}
          placeholder={t('addInstance.namePlaceholder')}
          className="field"
        />
      </FormField>
      <FormField label={t('addInstance.modLoader')}>
        <SegmentedControl
          value={loader}
          onChange={id => {
            setLoader(id)
            setLoaderVersion('stable')
          }}
          options={loaders}
          className="w-full"
        />
      </FormField>
      <VersionPicker {...{ loader, mc, setMc, loaderVersion, setLoaderVersion }} onStatus={setStatus} />
    </Dialog>
  )
}
