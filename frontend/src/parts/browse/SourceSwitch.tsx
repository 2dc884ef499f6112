import { sourceLabel, type Source } from '../../native/links'
import { SegmentedControl } from '../../ui/SegmentedControl'

const sources: readonly Source[] = ['modrinth', 'curseforge']

/** Which service a list shows. */
export const SourceSwitch = ({ value, onChange, size }: { value: Source; onChange: (source: Source) => void; size?: 'sm' }) => (
  <SegmentedControl value={value} onChange={onChange} options={sources.map(id => ({ id, label: sourceLabel(id) }))} {...(size && { size })} />
)
