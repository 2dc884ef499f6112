import { useEffect, useRef, useState, type ComponentProps } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Button } from './Button'

interface Props extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  /** What the second press says. */
  confirm: string
  onConfirm: () => unknown
}

/** Acts on a second press only: the first one asks, right where the button is. */
export function ConfirmButton({ confirm, onConfirm, ...button }: Props) {
  const t = useTranslate()
  const row = useRef<HTMLSpanElement>(null)
  const [asking, setAsking] = useState<boolean>()
  useEffect(() => {
    // The pressed button is gone. A key that is still held down must not confirm by itself.
    if (asking !== undefined) row.current!.querySelector<HTMLElement>('button:last-child')?.focus()
  }, [asking])

  return (
    <span ref={row} className="flex shrink-0 gap-2">
      {asking ? (
        <>
          <Button
            variant="danger"
            onClick={async () => {
              await onConfirm()
              setAsking(false)
            }}
          >
            {confirm}
          </Button>
          <Button onClick={() => setAsking(false)}>{t('common.cancel')}</Button>
        </>
      ) : (
        <Button {...button} onClick={() => setAsking(true)} />
      )}
    </span>
  )
}
