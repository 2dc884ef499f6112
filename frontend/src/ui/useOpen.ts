import { useState } from 'react'

/**
 * Which one of a list has its dialog or menu open; null when none has. It is closed for good once `isThere` says that it
 * has left the list, so that nothing opens by itself when it comes back.
 */
export function useOpen<T>(isThere: (open: T) => boolean) {
  const [open, setOpen] = useState<T | null>(null)
  if (open !== null && !isThere(open)) setOpen(null)
  return [open, setOpen] as const
}
