import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

/** Says below a control what is wrong with it. */
export const Warning = ({ children }: { children: ReactNode }) => (
  <div role="alert" className="reveal-down flex gap-2 text-xs text-warn">
    <TriangleAlert className="mt-px size-4 shrink-0" />
    {children}
  </div>
)
