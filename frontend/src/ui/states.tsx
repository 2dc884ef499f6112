// What stands in the place of a list that is empty, on its way or missing, and at the end of one that goes on.
import { RotateCw, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { explain } from '../i18n/explain'
import { useTranslate } from '../i18n/TranslationScope'
import type { Failure } from '../native/errors'
import { sayError } from '../state/say'
import type { Pages } from '../state/usePages'
import type { Loaded } from '../state/useNative'
import { Button, Spinner } from './Button'
import { Skeleton } from './layout'

interface EmptyProps {
  icon: ReactNode
  /** What belongs here. */
  title: ReactNode
  text?: ReactNode
  /** The first step, as buttons. */
  children?: ReactNode
}

export const EmptyState = ({ icon, title, text, children }: EmptyProps) => (
  <div className="rise flex h-full min-h-0 flex-1 flex-col items-center justify-center gap-1.5 p-8 text-center">
    <span className="mb-2 grid size-14 place-items-center rounded-2xl border border-edge bg-ink-850 text-muted shadow-card [&>svg]:size-6">
      {icon}
    </span>
    <p className="text-base font-semibold text-fg">{title}</p>
    {text && <p className="max-w-sm text-balance text-muted">{text}</p>}
    {children && <div className="mt-3 flex flex-wrap justify-center gap-2">{children}</div>}
  </div>
)

interface FailedProps {
  error: Failure
  onRetry: () => unknown
  /** Further buttons. */
  children?: ReactNode
}

/** Says what went wrong, first in a player's words where there are some, and offers to try again. */
export function LoadFailed({ error, onRetry, children }: FailedProps) {
  const t = useTranslate()
  const explanation = explain(error)
  return (
    <div role="alert" className="rise flex h-full min-h-0 flex-1 flex-col items-center justify-center gap-2 p-8 text-center">
      <TriangleAlert className="size-7 text-danger" />
      {explanation && <p className="font-medium text-fg">{t(explanation)}</p>}
      <p className="selectable line-clamp-6 max-w-lg wrap-anywhere text-muted">{error.message}</p>
      <div className="mt-2 flex gap-2">
        <Button icon={<RotateCw />} onClick={onRetry}>
          {t('ui.tryAgain')}
        </Button>
        {children}
      </div>
    </div>
  )
}

interface LoadStateProps<T> {
  of: Pick<Loaded<readonly T[]>, 'value' | 'error' | 'loading' | 'reload'>
  /** Shown when there is nothing. */
  empty: ReactNode
  /** Shown while nothing is known yet. */
  waiting?: ReactNode
  children: (items: readonly T[]) => ReactNode
}

/** A list in each of its states: on its way, failed, empty, and there. A failed reload leaves what is there. */
export function LoadState<T>({ of: { value, error, reload }, empty, waiting = <RowSkeletons />, children }: LoadStateProps<T>) {
  if (value) return value.length > 0 ? children(value) : empty
  return error === undefined ? waiting : <LoadFailed error={error} onRetry={reload} />
}

const RowSkeletons = () => (
  <div className="fade-in flex flex-col gap-2 overflow-hidden px-7 [animation-delay:0.15s]">
    {Array.from({ length: 9 }, (_, i) => (
      <Skeleton key={i} className="h-13 w-full" />
    ))}
  </div>
)

/** The last row of a list that loads more as one scrolls: it waits, offers to try again, or says that this was all. */
export function ListEnd({ pages, end }: { pages: Pages<unknown>; end?: ReactNode }) {
  const t = useTranslate()
  const { more, loadingMore, moreError, loadMore } = pages
  return (
    <div className="flex h-14 items-center justify-center gap-3 text-xs text-muted">
      {loadingMore ? (
        <Spinner />
      ) : moreError !== undefined ? (
        <>
          <span className="truncate">{sayError(moreError)}</span>
          <Button size="sm" icon={<RotateCw />} onClick={loadMore}>
            {t('ui.tryAgain')}
          </Button>
        </>
      ) : more ? (
        <Button size="sm" onClick={loadMore}>
          {t('ui.more')}
        </Button>
      ) : (
        end
      )}
    </div>
  )
}
