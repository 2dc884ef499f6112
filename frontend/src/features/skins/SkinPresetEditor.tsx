import { ImageUp, Shirt } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { failureOf } from '../../native/errors'
import type { SavedSkin } from '../../native/records'
import { call } from '../../native/transport'
import { pushToast } from '../../state/toasts'
import { closeDialog, openDialog, showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { FormField } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { useShown } from '../../ui/useShown'
import { CapeThumbnail } from './CapeThumbnail'
import { chooseFiles } from './chooseFiles'
import { isTaken, seedsOf, type Model, type Seed } from './skin'
import { SkinViewer3D } from './SkinViewer3D'
import { refreshSkins, useKnownSkins, wornTexture } from './useSkins'

interface Props {
  accountId: string
  /** The saved skin that is edited, else a new one comes of the seed. */
  skin: SavedSkin | null
  seed: Seed
  /** The skin that the player wears has changed; its texture has this address. */
  onWorn: (texture: string) => void
  onDone: () => void
}

/**
 * Has the player edit one seed after the other. The editor belongs to the page, and so keeps what is typed when the view
 * changes below it.
 */
export function editSkins([seed, ...others]: Seed[], of: Pick<Props, 'accountId' | 'onWorn'>, skin: SavedSkin | null = null) {
  if (!seed) return closeDialog('skin')
  openDialog('skin', <SkinPresetEditor key={seed.preview} {...{ seed, skin }} {...of} onDone={() => editSkins(others, of)} />)
}

function SkinPresetEditor({ accountId, skin, seed, onWorn, onDone }: Props) {
  const t = useTranslate()
  const { skins, profile } = useKnownSkins(accountId)
  const capes = profile?.capes ?? []
  /** Saving puts it on again. */
  const worn = skin !== null && skin.id === skins?.selected
  const [name, setName] = useState(seed.name)
  const [model, setModel] = useState(seed.model)
  const [capeId, setCapeId] = useState(seed.capeId)
  const [replaced, setReplaced] = useState<Seed | null>(null)
  const shown = useShown()
  const shownName = name.trim()
  const taken = isTaken(shownName, skins?.skins ?? [], skin?.id)
  const texture = (replaced ?? seed).texture

  const save = async () => {
    const data = texture && 'data' in texture ? texture.data : null
    const choice = { accountId, name: shownName, model, capeId }
    try {
      const saved = skin
        ? await call('update_preset', { ...choice, skinId: skin.id, data, wear: worn })
        : await call('create_preset', { ...choice, data, url: texture && 'url' in texture ? texture.url : null })
      if (worn) onWorn(wornTexture(saved))
      pushToast(t(worn ? 'skin.appliedSkinCape' : 'skin.savedPreset'), 'success')
    } catch (error) {
      showError(error)
      if (failureOf(error).code !== 'not-worn') return // else it is saved all the same
    }
    if (shown.current) onDone() // else the player may edit another one by now
    void refreshSkins(accountId)
  }
  const replace = async () => {
    const [chosen] = await seedsOf(await chooseFiles(false))
    if (chosen) setReplaced(chosen)
  }
  return (
    <Dialog
      title={t(skin ? 'skin.editSkin' : 'skin.newSkin')}
      icon={<Shirt />}
      width={760}
      onClose={onDone}
      className="flex gap-6 p-5"
      footer={close => (
        <>
          <p className="mr-auto text-xs text-muted">{t(worn ? 'skin.selectedHint' : 'skin.presetHint')}</p>
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button variant="primary" disabled={shownName === '' || taken} onClick={save}>
            {t(worn ? 'skin.saveApply' : 'common.save')}
          </Button>
        </>
      )}
    >
      <div className="flex w-[230px] shrink-0 flex-col items-center rounded-card border border-edge bg-ink-950 py-3">
        <SkinViewer3D
          skin={(replaced ?? seed).preview}
          cape={capes.find(cape => cape.id === capeId)?.url ?? null}
          model={model}
          width={210}
          height={300}
        />
        <p className="text-2xs text-muted">{t('skin.dragToRotate')}</p>
      </div>
      <div className="flex min-w-0 flex-1 flex-col gap-4">
        <FormField label={t('instanceSettings.details.name')}>
          <input
            value={name}
            onChange={event => setName(event.target.value)}
            placeholder={t('skin.namePlaceholder')}
            aria-label={t('instanceSettings.details.name')}
            aria-invalid={taken}
            spellCheck={false}
            className={`field w-full ${taken ? 'border-danger!' : ''}`}
          />
          {taken && (
            <p role="alert" className="mt-1.5 text-xs text-danger">
              {t('skin.nameUsed')}
            </p>
          )}
        </FormField>
        <FormField label={t('skin.texture')}>
          <div>
            <Button icon={<ImageUp />} onClick={() => void replace()}>
              {t('skin.replaceTexture')}
            </Button>
          </div>
        </FormField>
        <FormField label={t('skin.armStyle')}>
          <div>
            <SegmentedControl<Model>
              value={model}
              onChange={setModel}
              options={[
                { id: 'classic', label: t('skin.wide') },
                { id: 'slim', label: t('skin.slim') },
              ]}
            />
          </div>
        </FormField>
        <FormField label={t('skin.cape')}>
          {capes.length === 0 ? (
            <p className="text-muted">{t('skin.noCapes')}</p>
          ) : (
            <div role="radiogroup" aria-label={t('skin.cape')} className="flex flex-wrap gap-2">
              <CapeTile title={t('skin.none')} chosen={!capes.some(cape => cape.id === capeId)} onChoose={() => setCapeId(null)}>
                <span className="text-xs text-muted">{t('skin.none')}</span>
              </CapeTile>
              {capes.map(cape => (
                <CapeTile key={cape.id} title={cape.name} chosen={cape.id === capeId} onChoose={() => setCapeId(cape.id)}>
                  <CapeThumbnail url={cape.url} />
                </CapeTile>
              ))}
            </div>
          )}
        </FormField>
      </div>
    </Dialog>
  )
}

const CapeTile = ({ title, chosen, onChoose, children }: { title: string; chosen: boolean; onChoose: () => void; children: ReactNode }) => (
  <button
    type="button"
    role="radio"
    aria-checked={chosen}
    aria-label={title}
    title={title}
    onClick={onChoose}
    className="pressable grid h-24 w-16 place-items-center rounded-control border border-edge bg-control transition-colors hover:bg-ink-700 aria-checked:border-ambrel-500 aria-checked:ring-1 aria-checked:ring-ambrel-500"
  >
    {children}
  </button>
)
