import { Bold, CornerDownLeft, Heading1, Heading2, Heading3, Italic, List, Maximize2, type LucideIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTranslate } from '../../i18n/TranslationScope'
import type { TextKey } from '../../i18n/translate'
import { Button, IconButton } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { TextField } from '../../ui/fields'
import { MarkdownText } from '../../ui/MarkdownText'

interface Props {
  value: string
  onChange: (text: string) => void
  /** Also its name. */
  placeholder: string
  /** Whether the text may have headings, lists and the like. */
  rich?: boolean
}

/** A description that players read when they install the pack. */
export function DescriptionField({ value, onChange, placeholder, rich = false }: Props) {
  const t = useTranslate()
  const [writing, setWriting] = useState(false)
  return (
    <span className="flex min-w-0 grow items-center gap-1">
      <TextField value={value} onCommit={onChange} placeholder={placeholder} aria-label={placeholder} />
      {rich && (
        <IconButton icon={<Maximize2 />} title={t('instanceSettings.export.modal.fmt_expand')} size="sm" onClick={() => setWriting(true)} />
      )}
      {writing && <Writer {...{ value, onChange, placeholder }} onClose={() => setWriting(false)} />}
    </span>
  )
}

const tools: { icon: LucideIcon; title: TextKey; before: string; after?: string }[] = [
  { icon: Bold, title: 'instanceSettings.export.modal.fmt_b', before: '<b>', after: '</b>' },
  { icon: Italic, title: 'instanceSettings.export.modal.fmt_i', before: '<i>', after: '</i>' },
  { icon: Heading1, title: 'instanceSettings.export.modal.fmt_h1', before: '<h1>', after: '</h1>' },
  { icon: Heading2, title: 'instanceSettings.export.modal.fmt_h2', before: '<h2>', after: '</h2>' },
  { icon: Heading3, title: 'instanceSettings.export.modal.fmt_h3', before: '<h3>', after: '</h3>' },
  { icon: List, title: 'instanceSettings.export.modal.fmt_ul', before: '<ul>\n  <li>', after: '</li>\n</ul>\n' },
  { icon: CornerDownLeft, title: 'instanceSettings.export.modal.fmt_br', before: '<br>\n' },
]

/** A larger place to write, with the tags that show in a pack's dialog. */
function Writer({ value, onChange, placeholder, onClose }: Omit<Props, 'rich'> & { onClose: () => void }) {
  const t = useTranslate()
  const [text, setText] = useState(value)
  const [previewing, setPreviewing] = useState(false)
  const area = useRef<HTMLTextAreaElement>(null)
  const insert = (before: string, after = '') => {
    const { selectionStart: from, selectionEnd: to } = area.current!
    const start = from + before.length
    area.current!.setRangeText(before + text.slice(from, to) + after, from, to)
    area.current!.setSelectionRange(start, start + to - from)
    area.current!.focus()
    setText(area.current!.value)
  }
  const finish = () => {
    if (text !== value) onChange(text)
    onClose()
  }
  return (
    <Dialog
      title={t('instanceSettings.export.modal.descEditorTitle')}
      width={560}
      onClose={finish}
      className="flex flex-col gap-2 p-5"
      footer={close => (
        <Button variant="primary" onClick={close}>
          {t('common.done')}
        </Button>
      )}
    >
      <div role="toolbar" className="flex items-center">
        {tools.map(({ icon: Icon, title, before, after }) => (
          <IconButton key={title} icon={<Icon />} title={t(title)} size="sm" disabled={previewing} onClick={() => insert(before, after)} />
        ))}
        <Button variant="quiet" size="sm" className="ml-auto" onClick={() => setPreviewing(!previewing)}>
          {t(previewing ? 'instanceSettings.export.modal.fmt_edit' : 'instanceSettings.export.modal.fmt_preview')}
        </Button>
      </div>
      {previewing ? (
        <div className="selectable h-46 overflow-y-auto rounded-control border border-edge p-3">
          {text.trim() === '' ? (
            <p className="text-muted">{t('instanceSettings.export.modal.fmt_emptyPreview')}</p>
          ) : (
            <MarkdownText className="text-xs">{text}</MarkdownText>
          )}
        </div>
      ) : (
        <textarea
          ref={area}
          rows={9}
          autoFocus
          value={text}
          onChange={event => setText(event.target.value)}
          placeholder={placeholder}
          aria-label={placeholder}
          className="field h-46 w-full"
        />
      )}
      <p className="text-2xs text-muted">{t('instanceSettings.export.modal.allowedTagsHint')}</p>
    </Dialog>
  )
}
