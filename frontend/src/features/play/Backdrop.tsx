import type { Instance } from '../../native/records'
import { useCachedImage } from '../../ui/images'
import { InstanceLandscape } from '../../ui/instancePictures'

/** The instance's wide picture, or its landscape, down to the ground on which the rest of the view stands. */
export function Backdrop({ instance }: { instance: Instance }) {
  const banner = useCachedImage(instance.banner)
  if (!banner)
    return (
      <InstanceLandscape instance={instance} columns={120} rows={40} sky={33} className="absolute inset-0 size-full [--ground:var(--color-ink-900)]" />
    )
  return (
    <>
      <img {...banner} className="absolute inset-0 size-full object-cover" />
      <div className="absolute inset-0 bg-linear-to-t from-ink-900 to-transparent to-40%" />
    </>
  )
}
