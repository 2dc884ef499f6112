import { useEffect, useRef, useState, type ComponentProps } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Button } from './Button'

interface Props extends Omit<ComponentProps<typeof Button>, 'onClick' | 'className'> {
  /** What the other button says. */
  confirm: string
  onConfirm: () => unknown
  /** Its row ends with it: the other button comes before it. */
  last?: boolean
}

/**
 * Acts on a press of another button only, which the first one brings. Whoever goes on pressing where they are cancels.
 * Stands in a row with room for both, or one that wraps.
 */
export function ConfirmButton({ confirm, onConfirm, last, ...button }: Props) {
  const t = useTranslate()
  const place = useRef<HTMLSpanElement>(null)
  const [asking, setAsking] = useState<boolean>()
  useEffect(() => {
    // The pressed button is gone. A key that is still held down must not confirm by itself.
    if (asking !== undefined) (place.current!.lastElementChild as HTMLElement).focus()
  }, [asking])

  const answer = asking && (
    <Button
      variant="danger"
      size={button.size}
      onClick={async () => {
        await onConfirm()
        setAsking(false)
      }}
    >
      {confirm}
    </Button>
  )
  return (
    <>
      {last && answer}
      <span ref={place} className="grid shrink-0 *:col-start-1 *:row-start-1">
        <Button {...button} onClick={() => setAsking(true)} className={asking ? 'invisible' : ''} />
        {asking && (
          <Button size={button.size} onClick={() => setAsking(false)}>
            {t('common.cancel')}
          </Button>
        )}
      </span>
      {!last && answer}
    </>
  )
}
