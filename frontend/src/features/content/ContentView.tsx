import { useState } from 'react'
import type { Instance } from '../../native/records'
import { noFilters } from './content'
import { InstanceContent } from './InstanceContent'

export interface ContentViewProps {
  instance: Instance
  /** Work on the pack is under way. */
  busy: boolean
  onSetLocked: (locked: boolean) => Promise<unknown>
  /** Missing while nobody can play. */
  onPlay: (() => void) | undefined
  onError: (text: string) => void
}

/** The mods, resource packs and shaders of an instance. Another instance shows with the same filters. */
export function ContentView(props: ContentViewProps) {
  const [filters, setFilters] = useState(noFilters)
  return <InstanceContent key={props.instance.id} {...props} filters={filters} onFilter={setFilters} />
}
