import { useState } from 'react'
import { noFilters } from './content'
import { InstanceContent, type ContentViewProps } from './InstanceContent'

/** The mods, resource packs and shaders of an instance. Another instance shows with the same filters. */
export function ContentView(props: ContentViewProps) {
  const [filters, setFilters] = useState(noFilters)
  return <InstanceContent key={props.instance.id} {...props} filters={filters} onFilter={setFilters} />
}
