import { ImagePlus, Paintbrush } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { pickBrandingImage } from '../../native/files'
import { call } from '../../native/transport'
import { showError } from '../../state/ui'
import { IconButton } from '../../ui/Button'
import { FormField, OptionalTextField } from '../../ui/fields'
import { useCachedImage } from '../../ui/images'
import { glyphs, InstanceBanner, InstanceIcon, isBuiltinIcon } from '../../ui/instancePictures'
import { SectionCard } from '../../ui/layout'
import type { CardProps } from './card'

export function BrandingCard(card: CardProps) {
  const { instance, onSaveInstance } = card
  const { icon } = instance
  const logo = useCachedImage(instance.logo)
  const t = useTranslate()
  return (
    <SectionCard
      title={t('instanceSettings.branding.title')}
      icon={<Paintbrush />}
      onReset={() => onSaveInstance({ icon: null, banner: null, logo: null })}
    >
      <FormField label={t('instanceSettings.branding.defaultIcons')} hint={t('instanceSettings.branding.defaultIconsHint')}>
        <div className="flex flex-wrap gap-1.5">
          {Object.keys(glyphs).map(id => {
            const value = `builtin:${id}`
            return (
              <button
                key={id}
                type="button"
                aria-label={id}
                aria-pressed={value === (icon ?? 'builtin:box')}
                onClick={() => onSaveInstance({ icon: value })}
                className="pressable rounded-[7px] opacity-70 ring-ambrel-500 transition hover:opacity-100 aria-pressed:opacity-100 aria-pressed:ring-2"
              >
                <InstanceIcon value={value} size={32} />
              </button>
            )
          })}
        </div>
      </FormField>
      <ImageRow
        {...card}
        kind="icon"
        label="instanceSettings.branding.iconUrl"
        hint="instanceSettings.branding.iconUrlHint"
        preview={<InstanceIcon value={icon} seed={instance.id} size={32} />}
      />
      <ImageRow
        {...card}
        kind="banner"
        label="instanceSettings.branding.bannerUrl"
        hint="instanceSettings.branding.bannerUrlHint"
        preview={<InstanceBanner instance={instance} className="h-8 w-14 rounded-[7px]" />}
      />
      <ImageRow
        {...card}
        kind="logo"
        label="instanceSettings.branding.logoUrl"
        hint="instanceSettings.branding.logoUrlHint"
        preview={logo && <img {...logo} className="h-8 max-w-14 object-contain" />}
      />
    </SectionCard>
  )
}

interface ImageRowProps extends CardProps {
  kind: 'icon' | 'banner' | 'logo'
  label: TextKey
  hint: TextKey
  preview: ReactNode
}

/** A picture by its address, or a copy of a file. */
function ImageRow({ instance, onSaveInstance, kind, label, hint, preview }: ImageRowProps) {
  const t = useTranslate()
  const value = instance[kind]
  const importFile = async () => {
    try {
      const srcPath = await pickBrandingImage()
      if (srcPath === null) return
      onSaveInstance({ [kind]: await call('import_instance_branding', { instanceId: instance.id, kind, srcPath }) })
    } catch (error) {
      showError(error)
    }
  }
  return (
    <FormField label={t(label)} hint={t(hint)}>
      <div className="flex items-center gap-2">
        {preview}
        <OptionalTextField
          aria-label={t(label)}
          value={isBuiltinIcon(value) ? null : value}
          onCommit={address => onSaveInstance({ [kind]: address })}
          placeholder={t('instanceSettings.branding.urlPlaceholder')}
          className="min-w-0 flex-1"
        />
        <IconButton
          icon={<ImagePlus />}
          title={t('instanceSettings.branding.chooseFile')}
          onClick={() => void importFile()}
          className="border border-edge bg-control"
        />
      </div>
    </FormField>
  )
}
