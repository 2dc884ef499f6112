import { Globe, Lock, RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { formatBytes } from '../../native/files'
import type { Instance, PackShare, SharePackParams } from '../../native/records'
import { call } from '../../native/transport'
import { flushInstance, refreshInstances } from '../../state/instances'
import { pushToast } from '../../state/toasts'
import { showError } from '../../state/ui'
import { useNative } from '../../state/useNative'
import { Button, IconButton } from '../../ui/Button'
import { FormField, NumberField, OptionalTextField, TextArea, TextField } from '../../ui/fields'
import { SegmentedControl } from '../../ui/SegmentedControl'
import { usePackSettings } from './packSettings'

interface Props {
  instance: Instance
  share: PackShare
  onSaved: () => Promise<unknown>
}

/** What the pack brings along for those who install it, and what its repository is like. */
export function DetailsTab({ instance, share, onSaved }: Props) {
  return (
    <div className="menu-scroll flex h-full flex-col gap-6 overflow-y-auto pr-2 pb-1">
      <PackSettings {...{ instance, share, onSaved }} />
      <Repository instance={instance} share={share} />
    </div>
  )
}

function PackSettings({ instance, share, onSaved }: Props) {
  const t = useTranslate()
  const { id: instanceId } = instance
  const { params, dirty, change, saved } = usePackSettings(instance, share.params)
  const save = async () => {
    try {
      await flushInstance(instanceId)
      await call('set_share_params', { instanceId, params })
      await refreshInstances()
      saved(params)
      pushToast(t('share.paramsSaved'), 'success')
      await onSaved()
    } catch (error) {
      showError(error)
    }
  }
  const memory = (key: 'min_memory_mb' | 'max_memory_mb', label: string) => (
    <FormField label={label}>
      <NumberField value={params[key]} onChange={mb => change({ [key]: mb })} min={0} step={256} placeholder="—" label={label} />
    </FormField>
  )
  return (
    <section className="flex flex-col gap-4">
      <header className="flex items-center gap-4">
        <div className="mr-auto">
          <h3 className="font-semibold text-fg">{t('share.paramsTitle')}</h3>
          <p className="text-2xs text-muted">{t('share.paramsHint')}</p>
        </div>
        <Button variant="primary" disabled={!dirty} onClick={save}>
          {t('share.saveParams')}
        </Button>
      </header>
      <FormField label={t('share.paramDescription')}>
        <TextArea
          rows={3}
          value={params.description ?? ''}
          aria-label={t('share.paramDescription')}
          placeholder={t('share.paramDescriptionPlaceholder')}
          onCommit={text => change({ description: text || null })}
        />
      </FormField>
      <div className="grid grid-cols-3 gap-3">
        <FormField label={t('share.paramAuthor')}>
          <OptionalTextField
            value={params.author}
            aria-label={t('share.paramAuthor')}
            placeholder={t('share.paramAuthorPlaceholder')}
            onCommit={author => change({ author })}
          />
        </FormField>
        {memory('min_memory_mb', t('share.paramMinRam'))}
        {memory('max_memory_mb', t('share.paramMaxRam'))}
      </div>
      <News params={params} onChange={change} />
      <FormField label={t('share.paramPlayercountUrl')} hint={t('share.paramPlayercountHint')}>
        <OptionalTextField
          value={params.playercount_url}
          aria-label={t('share.paramPlayercountUrl')}
          placeholder="play.example.org"
          onCommit={playercount_url => change({ playercount_url })}
        />
      </FormField>
      <FormField label={t('share.paramJvmArgs')} hint={t('share.paramJvmArgsHint')}>
        <TextArea
          rows={3}
          value={params.jvm_args.join('\n')}
          aria-label={t('share.paramJvmArgs')}
          placeholder="-XX:+UseZGC"
          className="font-mono text-xs"
          onCommit={text => change({ jvm_args: text.split('\n').map(line => line.trim()).filter(Boolean) })}
        />
      </FormField>
    </section>
  )
}

/** Written here, or read from an address: one of the two. */
function News({ params: { news, news_url }, onChange }: { params: SharePackParams; onChange: (fields: Partial<SharePackParams>) => void }) {
  const t = useTranslate()
  return (
    <FormField label={t('share.paramNews')} hint={news && t('share.newsManualHint')}>
      <SegmentedControl
        size="sm"
        value={news ? 'own' : 'url'}
        // The address of news that were written here goes with them.
        onChange={kind => onChange({ news: kind === 'own' ? { title: '', body: '' } : null, news_url: null })}
        options={[
          { id: 'own', label: t('share.newsWriteManually') },
          { id: 'url', label: t('share.newsUseUrl') },
        ]}
        className="self-start"
      />
      {news ? (
        <>
          <TextField
            value={news.title}
            aria-label={t('share.newsTitlePlaceholder')}
            placeholder={t('share.newsTitlePlaceholder')}
            onCommit={title => onChange({ news: { ...news, title } })}
          />
          <TextArea
            rows={4}
            value={news.body}
            aria-label={t('share.newsBodyPlaceholder')}
            placeholder={t('share.newsBodyPlaceholder')}
            onCommit={body => onChange({ news: { ...news, body } })}
          />
        </>
      ) : (
        <OptionalTextField
          value={news_url}
          aria-label={t('share.paramNewsUrl')}
          placeholder="https://example.org/news.json"
          onCommit={news_url => onChange({ news_url })}
        />
      )}
    </FormField>
  )
}

function Repository({ instance: { id: instanceId }, share }: Omit<Props, 'onSaved'>) {
  const t = useTranslate()
  const info = useNative(`share-repo:${instanceId}:${share.last_published}`, () => call('share_repo_info', { instanceId }))
  const { value, error, loading, reload } = info
  const pushed = value?.pushed_at && new Date(value.pushed_at).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' })
  const facts: [string, ReactNode][] = value
    ? [
        [t('share.repoSize'), formatBytes(value.size_kb * 1024)],
        [t('share.repoFiles'), value.file_count],
        [t('share.repoVisibility'), <Visibility key="visibility" isPrivate={value.private} />],
        [t('share.repoPushed'), pushed || '—'],
        [t('share.repoStars'), value.stargazers],
        [t('share.repoForks'), value.forks],
      ]
    : []
  return (
    <section className="flex flex-col gap-2">
      <header className="flex items-center justify-between">
        <h3 className="font-semibold text-fg">{t('share.repoInfoTitle')}</h3>
        <IconButton
          icon={<RefreshCw className={loading ? 'animate-spin' : ''} />}
          title={t('common.refresh')}
          disabled={loading}
          size="sm"
          onClick={() => void reload()}
        />
      </header>
      {!value && error !== undefined && <p className="text-xs text-muted">{t('share.repoInfoError')}</p>}
      <dl className="grid grid-cols-3 gap-2">
        {facts.map(([name, fact]) => (
          <div key={name} className="rounded-control border border-edge px-3 py-2">
            <dt className="text-2xs text-muted">{name}</dt>
            <dd className="truncate text-fg tabular-nums">{fact}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}

function Visibility({ isPrivate }: { isPrivate: boolean }) {
  const t = useTranslate()
  const Icon = isPrivate ? Lock : Globe
  return (
    <span className="flex items-center gap-1.5">
      <Icon className="size-3.5 text-muted" />
      {t(isPrivate ? 'share.private' : 'share.public')}
    </span>
  )
}
