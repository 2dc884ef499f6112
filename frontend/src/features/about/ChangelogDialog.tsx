import { ExternalLink, Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import { website } from '../../native/links'
import { call } from '../../native/transport'
import { openExternal } from '../../state/openExternal'
import { useNative } from '../../state/useNative'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { Skeleton } from '../../ui/layout'
import { MarkdownText } from '../../ui/MarkdownText'
import { LoadFailed } from '../../ui/states'

interface Props {
  version: string
  /** Whether the launcher starts in this version for the first time. */
  updated: boolean
  onClose: () => void
}

/** What has changed from version to version. */
export function ChangelogDialog({ version, updated, onClose }: Props) {
  const t = useTranslate()
  const { value, error, reload } = useNative(`changelog:${version}`, () => call('release_changelog', { version }))
  return (
    <NotesFrame title={t(updated ? 'changelog.updatedTitle' : 'changelog.whatsNew')} version={version} updated={updated} onClose={onClose}>
      {updated && <p className="mb-4 text-soft">{t('changelog.updatedBanner', { version })}</p>}
      {value !== undefined ? (
        <MarkdownText page={website ? `${website}/changelog.md` : undefined}>{value}</MarkdownText>
      ) : error !== undefined ? (
        <LoadFailed error={error} onRetry={reload}>
          {website && (
            <Button icon={<ExternalLink />} onClick={() => openExternal(`${website}/changelog.md`)}>
              {t('changelog.readOnline')}
            </Button>
          )}
        </LoadFailed>
      ) : (
        <Skeleton className="h-40 w-full" />
      )}
    </NotesFrame>
  )
}

/** What a newer version brings. */
export function UpdateNotesDialog({ version, notes, onClose }: { version: string; notes: string; onClose: () => void }) {
  const t = useTranslate()
  return (
    <NotesFrame title={t('changelog.whatsNew')} version={version} onClose={onClose}>
      <MarkdownText>{notes}</MarkdownText>
    </NotesFrame>
  )
}

interface FrameProps {
  title: string
  version: string
  updated?: boolean
  onClose: () => void
  children: ReactNode
}

function NotesFrame({ title, version, updated, onClose, children }: FrameProps) {
  const t = useTranslate()
  const footer = (close: () => void) => (
    <Button variant={updated ? 'primary' : 'normal'} onClick={close}>
      {t(updated ? 'changelog.letsGo' : 'common.close')}
    </Button>
  )
  return (
    <Dialog
      title={title}
      icon={<Sparkles />}
      tools={<span className="mr-1 text-xs text-muted">v{version}</span>}
      width={640}
      className="min-h-48 p-6"
      footer={footer}
      onClose={onClose}
    >
      {children}
    </Dialog>
  )
}
