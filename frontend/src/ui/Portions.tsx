import { useState, type ReactNode } from 'react'
import { useTranslate } from '../i18n/TranslationScope'
import { Button } from './Button'

interface Props<T> {
  items: readonly T[]
  /** Whether an item shows from the beginning, however late it comes. */
  first?: (item: T) => boolean
  children: (item: T) => ReactNode
}

const portion = 100

/** A list from outside, which may be of any length: says how much there is besides what it shows. */
export function Portions<T>({ items, first, children }: Props<T>) {
  const t = useTranslate()
  const [count, setCount] = useState(portion)
  const shown = items.filter((item, index) => index < count || first?.(item))
  const left = items.length - shown.length
  return (
    <>
      {shown.map(children)}
      {left > 0 && (
        <Button size="sm" className="self-center" onClick={() => setCount(count + portion)}>
          {t('ui.moreLeft', { count: left })}
        </Button>
      )}
    </>
  )
}
