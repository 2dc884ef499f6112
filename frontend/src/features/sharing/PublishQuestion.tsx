import { useTranslate } from '../../i18n/TranslationScope'
import { ConfirmDialog } from '../../ui/Dialog'
import type { Agreement, PublishQuestion as Question } from './useSharing'

interface Props {
  question: Question
  onAgree: (agreed: Agreement) => void
  onClose: () => void
}

/** Asks before something is published that cannot be taken back, or that takes something from friends. */
export function PublishQuestion({ question: { answer, agreed }, onAgree, onClose }: Props) {
  const t = useTranslate()
  const confirm = t('share.publishAnyway')
  if (answer.newer)
    return (
      <ConfirmDialog danger title={t('share.newerTitle')} confirm={confirm} onConfirm={() => onAgree({ ...agreed, replaceNewer: true })} onClose={onClose}>
        {t('share.newerBody')}
      </ConfirmDialog>
    )
  if (answer.new_key)
    return (
      <ConfirmDialog danger title={t('share.newKeyTitle')} confirm={confirm} onConfirm={() => onAgree({ ...agreed, replaceKey: true })} onClose={onClose}>
        {t('share.newKeyBody')}
      </ConfirmDialog>
    )
  const { embedded, personal } = answer
  return (
    <ConfirmDialog
      title={t(personal.length > 0 ? 'share.personalTitle' : 'share.embeddedTitle')}
      confirm={confirm}
      onConfirm={() => onAgree({ ...agreed, confirmEmbedded: true })}
      onClose={onClose}
    >
      {personal.length > 0 && <Files text={t('share.personalBody')} names={personal} />}
      {embedded.length > 0 && <Files text={t('share.embeddedBody')} names={embedded} />}
    </ConfirmDialog>
  )
}

const Files = ({ text, names }: { text: string; names: string[] }) => (
  <span className="mt-4 block first:mt-0">
    {text}
    <span className="mt-3 block max-h-60 overflow-y-auto rounded-control border border-edge p-3 text-fg">
      {names.map(name => (
        <span key={name} className="block truncate">
          • {name}
        </span>
      ))}
    </span>
  </span>
)
