import { Download, Folder, FolderPlus, X } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import { pickFolder } from '../../native/files'
import { showError } from '../../state/ui'
import { Button, IconButton } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SectionCard } from '../../ui/layout'
import { SelectMenu } from '../../ui/SelectMenu'
import type { SettingsEditor } from './editor'

export function DownloadsCard({ settings, save, reset }: SettingsEditor) {
  const t = useTranslate()
  const folders = settings.manual_download_folders
  const addFolder = async () => {
    const folder = await pickFolder().catch(showError)
    if (folder && !folders.includes(folder)) save({ manual_download_folders: [...folders, folder] })
  }
  return (
    <SectionCard title={t('settings.downloads.title')} icon={<Download />} onReset={reset('download_concurrency')}>
      <FormField label={t('settings.downloads.parallel')} hint={t('settings.downloads.parallelHint')}>
        <SelectMenu
          label={t('settings.downloads.parallel')}
          value={String(settings.download_concurrency)}
          onChange={count => save({ download_concurrency: Number(count) })}
          options={[
            { value: '1', label: t('settings.downloads.sequential') },
            { value: '4', label: '4' },
            { value: '8', label: '8' },
            { value: '16', label: t('settings.downloads.usual') },
            { value: '24', label: '24' },
            { value: '32', label: '32' },
          ]}
        />
      </FormField>
      <FormField label={t('settings.downloads.folders')} hint={t('settings.downloads.foldersHint')}>
        {folders.length === 0 && <p className="text-xs text-muted">{t('settings.downloads.noFolders')}</p>}
        <ul className="flex flex-col gap-1">
          {folders.map(folder => (
            <li key={folder} className="group flex h-8 items-center gap-2 rounded-control bg-fg/4 pr-0.5 pl-2.5">
              <Folder className="size-3.5 shrink-0 text-muted" />
              <span title={folder} className="mr-auto truncate text-xs text-soft">
                {folder}
              </span>
              <IconButton
                icon={<X />}
                title={t('common.remove')}
                size="sm"
                onClick={() => save({ manual_download_folders: folders.filter(other => other !== folder) })}
                className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
              />
            </li>
          ))}
        </ul>
        <Button size="sm" icon={<FolderPlus />} onClick={addFolder} className="self-start">
          {t('settings.downloads.addFolder')}
        </Button>
      </FormField>
    </SectionCard>
  )
}
