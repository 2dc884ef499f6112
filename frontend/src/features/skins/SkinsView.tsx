import { Download, ImagePlus, Pencil, Shirt } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { fileSrc } from '../../native/files'
import type { SavedSkin } from '../../native/records'
import { showError } from '../../state/ui'
import { Button } from '../../ui/Button'
import { useFileDrop } from '../../ui/fileDrop'
import { View } from '../../ui/layout'
import { EmptyState } from '../../ui/states'
import { Warning } from '../../ui/Warning'
import { defaultSkin, textureOf, useCatalogue, type CatalogueSkin } from './catalogue'
import { chooseFiles } from './chooseFiles'
import { SavedSkinCard } from './SavedSkinCard'
import { freeName, modelOf, seedsOf, type Seed } from './skin'
import { SkinCard, SkinName, SkinSection } from './SkinCard'
import { SkinCardPreview } from './SkinCardPreview'
import { editSkins } from './SkinPresetEditor'
import { SkinViewer3D } from './SkinViewer3D'
import { useSkins, type SkinAccount } from './useSkins'

export interface SkinsViewProps {
  account: SkinAccount | null
  onSignIn: () => void
  /** A skin was put on; its texture has this address. */
  onWorn: (texture: string) => void
}

export function SkinsView({ account, onSignIn, onWorn }: SkinsViewProps) {
  const t = useTranslate()
  const signIn = (
    <Button variant="primary" onClick={onSignIn}>
      {t('account.signInMicrosoft')}
    </Button>
  )
  if (account) return <AccountSkins key={account.id} account={account} onWorn={onWorn} signIn={signIn} />
  return (
    <View title={t('skin.title')} body="column">
      <EmptyState icon={<Shirt />} title={t('skin.signInPrompt')}>
        {signIn}
      </EmptyState>
    </View>
  )
}

function AccountSkins({ account, onWorn, signIn }: { account: SkinAccount; onWorn: (texture: string) => void; signIn: ReactNode }) {
  const t = useTranslate()
  const my = useSkins(account, onWorn)
  const catalogue = useCatalogue()
  const begin = (...seeds: Seed[]) => editSkins(seeds, { accountId: account.id, onWorn })
  const edit = (skin: SavedSkin) => {
    const { name, model, cape_id, file } = skin
    const seed: Seed = { name, model: modelOf(model), capeId: cape_id, preview: fileSrc(file), texture: null }
    editSkins([seed], { accountId: account.id, onWorn }, skin)
  }
  const addFiles = async (files: File[]) => begin(...(await seedsOf(files)))
  const add = async () => {
    if (!my.profileSkin) return addFiles(await chooseFiles(true))
    begin({
      name: freeName(my.name, my.skins),
      model: my.shownModel,
      capeId: my.shownCape,
      preview: my.shownSkin ?? my.profileSkin,
      texture: { url: my.profileSkin },
    })
  }
  const addFromCatalogue = async (skin: CatalogueSkin) => {
    try {
      begin({ name: skin.name, model: modelOf(skin.model), capeId: null, preview: skin.texture, texture: await textureOf(skin) })
    } catch (error) {
      showError(error)
    }
  }
  const { over, ...dropTarget } = useFileDrop(true, files => void addFiles(files))

  return (
    <View title={t('skin.title')} body="column">
      <div
        {...dropTarget}
        data-dropping={over}
        className="flex min-h-0 flex-1 gap-5 rounded-card pl-7 data-[dropping=true]:ring-2 data-[dropping=true]:ring-ambrel-500 data-[dropping=true]:ring-inset"
      >
        <aside className="menu-scroll flex w-[230px] shrink-0 flex-col items-center overflow-x-hidden overflow-y-auto pb-7">
          <div className="flex w-full flex-col items-center rounded-card border border-edge bg-ink-850 px-2 pt-3 pb-4 shadow-card">
            <p className="max-w-full truncate rounded-control bg-ink-950 px-3 py-1 font-medium text-fg">{my.name}</p>
            <SkinViewer3D
              skin={my.shownSkin ?? defaultSkin}
              cape={my.capeUrl(my.shownCape)}
              model={my.shownModel}
              width={210}
              height={300}
            />
            <p className="text-2xs text-muted">{t('skin.dragToRotate')}</p>
            {my.worn && <p className="mt-2 max-w-full truncate font-medium text-fg">{my.worn.name}</p>}
          </div>
          <div className="mt-3 grid w-full grid-cols-2 gap-2">
            <Button icon={<Pencil />} disabled={!my.worn} onClick={() => my.worn && edit(my.worn)} className="px-1!">
              {t('skin.editSkin')}
            </Button>
            <Button icon={<Download />} disabled={!my.shownSkin} onClick={my.download} className="px-1!">
              {t('skin.saveSkin')}
            </Button>
          </div>
        </aside>

        <div data-scrolls className="view-scroll min-h-0 min-w-0 flex-1 pl-1!">
          {account.session !== 'microsoft' && (
            <div className="mb-4 flex items-center gap-4 rounded-card border border-edge bg-ink-850 px-4 py-3 shadow-card">
              <p className="mr-auto text-soft">{t(account.session === 'offline' ? 'skin.offline' : 'skin.expired', { name: my.name })}</p>
              {signIn}
            </div>
          )}
          {my.problem && (
            <div className="selectable mb-4">
              <Warning>{my.problem}</Warning>
            </div>
          )}
          <SkinSection title={t('skin.yourPresets')} count={my.skins.length}>
            <button
              type="button"
              onClick={() => void add()}
              className="pressable flex h-[210px] flex-col items-center justify-center gap-1 rounded-card border border-dashed border-fg/25 p-3 text-center transition-colors hover:border-ambrel-500 hover:bg-fg/4"
            >
              <ImagePlus className="mb-1 size-7 text-accent" />
              <span className="font-medium text-fg">{t('skin.addSkin')}</span>
              <span className="text-2xs text-balance text-muted">{t('skin.dragDropHint')}</span>
            </button>
            {my.skins.map(skin => (
              <SavedSkinCard
                key={skin.id}
                skin={skin}
                cape={my.capeUrl(skin.cape_id)}
                selected={skin.id === my.worn?.id}
                canWear={account.session !== 'offline'}
                onEdit={() => edit(skin)}
                onApply={() => my.apply(skin)}
                onDuplicate={() => my.duplicate(skin)}
                onDelete={() => void my.remove(skin)}
              />
            ))}
          </SkinSection>
          {catalogue.map(({ header, skins }) => (
            <SkinSection key={header} title={header} count={skins.length}>
              {skins.map(skin => (
                <SkinCard key={skin.name} title={t('skin.newPresetFrom', { name: skin.name })} onClick={() => void addFromCatalogue(skin)}>
                  <SkinCardPreview skin={skin.texture} model={modelOf(skin.model)} cape={null} />
                  <SkinName>{skin.name}</SkinName>
                </SkinCard>
              ))}
            </SkinSection>
          ))}
        </div>
      </div>
    </View>
  )
}
