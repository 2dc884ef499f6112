import { TriangleAlert } from 'lucide-react'

export const Warning = ({ children }: { children: string }) => (
  <p role="alert" className="flex gap-2 text-xs text-warn">
    <TriangleAlert className="mt-px size-4 shrink-0" />
    {children}
  </p>
)
