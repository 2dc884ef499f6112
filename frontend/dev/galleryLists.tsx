// The lists and grids of the gallery: as long as players have them, with answers that take their time.
import { Package, RefreshCw, Trash2 } from 'lucide-react'
import { useCallback, useMemo, useState, type ReactNode } from 'react'
import { usePages } from '../src/state/usePages'
import { Button, IconButton } from '../src/ui/Button'
import { Badge, Chip } from '../src/ui/Chip'
import { OnOffSwitch } from '../src/ui/fields'
import { Landscape } from '../src/ui/Landscape'
import { View } from '../src/ui/layout'
import { SearchField } from '../src/ui/SearchField'
import { useSelection } from '../src/ui/selection'
import { SelectionBar } from '../src/ui/SelectionBar'
import { EmptyState, ListEnd, LoadState } from '../src/ui/states'
import { VirtualGrid, VirtualList } from '../src/ui/VirtualItems'

interface Mod {
  id: string
  name: string
  kind: string
}
const words = ['Lantern', 'Harvest', 'Cobble', 'Quarry', 'Weather', 'Rail', 'Bookshelf', 'Beacon']
const kinds = ['mod', 'shader', 'resource pack']
const mods: Mod[] = Array.from({ length: 500 }, (_, i) => ({
  id: `mod-${i}`,
  name: `${words[i % 8]} ${words[(i * 5 + 3) % 8]!.toLowerCase()}s ${i + 1}`,
  kind: kinds[i % 3]!,
}))
const modKey = (mod: Mod) => mod.id

async function find(text: string, offset: number) {
  await new Promise(done => setTimeout(done, 300 + Math.random() * 600))
  if (text === 'fail') throw 'GET https://example.org/search: Could not resolve host: example.org'
  return mods.filter(mod => mod.name.toLowerCase().includes(text.toLowerCase())).slice(offset, offset + 50)
}

export function Rows({ tabs }: { tabs: ReactNode }) {
  const [text, setText] = useState('')
  const [kind, setKind] = useState<string | null>(null)
  const pages = usePages({ question: text.trim(), ask: offset => find(text.trim(), offset), itemKey: modKey, pageSize: 50 })
  const shown = useMemo(() => pages.value?.filter(mod => kind === null || mod.kind === kind), [pages.value, kind])
  const selection = useSelection(useMemo(() => shown?.map(modKey) ?? [], [shown]))
  return (
    <View title="Rows" subtitle="Search, choose, open; with the mouse or the keyboard" body="column" actions={tabs}>
      <div className="flex items-center gap-1.5 px-7 pb-3">
        <SearchField value={text} onChange={setText} busy={pages.loading} placeholder="Search mods, or “fail”" />
        {kinds.map(one => (
          <Chip key={one} chosen={one === kind} onClick={() => setKind(one === kind ? null : one)}>
            {one}
          </Chip>
        ))}
      </div>
      <LoadState of={{ ...pages, value: shown }} empty={<EmptyState icon={<Package />} title="Nothing is called that" text="Try another word." />}>
        {items => (
          <VirtualList
            label="Mods"
            items={items}
            itemKey={modKey}
            rowHeight={52}
            selection={selection}
            onOpen={() => {}}
            onNearEnd={pages.loadMore}
            footer={<ListEnd pages={pages} end="That was all" />}
          >
            {drawMod}
          </VirtualList>
        )}
      </LoadState>
      <SelectionBar selection={selection}>
        <Button size="sm" icon={<RefreshCw />}>
          Update
        </Button>
        <Button size="sm" variant="danger" icon={<Trash2 />}>
          Remove
        </Button>
      </SelectionBar>
    </View>
  )
}

const drawMod = (mod: Mod) => (
  <div className="flex h-13 items-center gap-3">
    <span className="grid size-9 shrink-0 place-items-center rounded-control bg-ink-800 text-accent">
      <Package className="size-4" />
    </span>
    <span className="mr-auto min-w-0">
      <span className="block truncate font-medium text-fg">{mod.name}</span>
      <span className="block truncate text-xs text-muted">Makes the world a little more {mod.name.split(' ')[0]!.toLowerCase()}.</span>
    </span>
    <Badge>{mod.kind}</Badge>
    <IconButton icon={<Trash2 />} title="Remove" size="sm" onClick={() => {}} />
    <OnOffSwitch checked onChange={() => {}} />
  </div>
)

const pictures = Array.from({ length: 5000 }, (_, i) => `2026-08-${String((i % 28) + 1).padStart(2, '0')}_${i}`)
const pictureKey = (name: string) => name
const drawPicture = (name: string) => (
  <>
    <Landscape seed={name} className="aspect-video w-full text-ambrel-400" />
    <p className="truncate px-3 py-1.5 text-xs text-soft">{name}</p>
  </>
)

export function Cards({ tabs }: { tabs: ReactNode }) {
  const selection = useSelection(pictures)
  return (
    <View title="Cards" body="column" actions={tabs}>
      <VirtualGrid
        label="Screenshots"
        items={pictures}
        itemKey={pictureKey}
        minWidth={200}
        cardHeight={useCallback((width: number) => (width * 9) / 16 + 31, [])}
        selection={selection}
        onOpen={() => {}}
      >
        {drawPicture}
      </VirtualGrid>
      <SelectionBar selection={selection}>
        <Button size="sm" variant="danger" icon={<Trash2 />}>
          Delete
        </Button>
      </SelectionBar>
    </View>
  )
}
