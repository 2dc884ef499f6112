import { Check, Download, Package } from 'lucide-react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { JavaInfo } from '../../native/records'
import { call } from '../../native/transport'
import { pushToast, useToasts } from '../../state/toasts'
import { showError } from '../../state/ui'
import { showWork } from '../../state/work'
import { Button } from '../../ui/Button'
import { FormField } from '../../ui/fields'
import { SectionCard, Skeleton } from '../../ui/layout'
import { RuntimeList } from '../../ui/RuntimeList'

/** The versions that Minecraft's releases ask for. */
const offered = [8, 17, 21, 25]
const operation = '__java__'

interface Props {
  info: JavaInfo | undefined
  onChanged: () => Promise<void>
}

export function RuntimesCard({ info, onChanged }: Props) {
  const t = useTranslate()
  // A download goes on when the view is left; its toast says that it does.
  const downloading = useToasts(({ toasts }) => toasts.some(toast => toast.key === operation))
  const download = async (major: number) => {
    try {
      await showWork(operation, t('settings.java.downloading', { major }), () => call('download_java', { major }))
      pushToast(t('settings.java.downloadedToast', { major }), 'success')
    } catch (error) {
      showError(error)
    }
    await onChanged()
  }
  return (
    <SectionCard title={t('settings.java.runtimes')} icon={<Package />}>
      {!info ? (
        <>
          <Skeleton />
          <Skeleton className="h-8" />
          <Skeleton className="h-8" />
        </>
      ) : (
        <>
          <FormField label={t('instanceSettings.java.downloaded')}>
            {info.runtimes.length > 0 ? (
              <RuntimeList runtimes={info.runtimes} onChanged={onChanged} />
            ) : (
              <p className="text-xs text-muted">{t('settings.java.none')}</p>
            )}
          </FormField>
          <FormField label={t('settings.java.download')} hint={t('settings.java.note')}>
            <div className="grid grid-cols-2 gap-2 xl:grid-cols-4">
              {offered.map(version => {
                const present = info.runtimes.some(runtime => runtime.major === version)
                return (
                  <Button
                    key={version}
                    icon={present ? <Check /> : <Download />}
                    disabled={present || downloading}
                    onClick={() => download(version)}
                  >
                    Java {version}
                  </Button>
                )
              })}
            </div>
          </FormField>
        </>
      )}
    </SectionCard>
  )
}
