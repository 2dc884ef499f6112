// Every shared control in its states, under /dev/gallery.html of the development server. It takes ?theme= and ?accent=.
import { Bell, Box, FolderOpen, LayoutGrid, List, Package, Palette, Plus, Trash2 } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { ToastStack } from '../src/app/ToastStack'
import { TooltipLayer } from '../src/app/TooltipLayer'
import { pushToast, upsertProgressToast } from '../src/state/toasts'
import { applyAccent } from '../src/theme/accent'
import '../src/theme/theme.css'
import { applyLook } from '../src/theme/themes'
import { BackButton, Button, IconButton, StarButton } from '../src/ui/Button'
import { AccentPicker } from '../src/ui/colors'
import { Checkbox } from '../src/ui/Checkbox'
import { Badge, Chip, RemovableChip } from '../src/ui/Chip'
import { FormField, NumberField, TextField, ToggleRow } from '../src/ui/fields'
import { glyphs, InstanceIcon } from '../src/ui/instancePictures'
import { InfoRow, KeyCap, SectionCard, Skeleton, TwoColumnLayout, View } from '../src/ui/layout'
import { MarkdownText } from '../src/ui/MarkdownText'
import { MemoryRange } from '../src/ui/memory'
import { Menu, MenuDivider, MenuHeading, MenuItem } from '../src/ui/Menu'
import type { Anchor } from '../src/ui/popup'
import { ProgressBar } from '../src/ui/ProgressBar'
import { SegmentedControl } from '../src/ui/SegmentedControl'
import { SelectMenu } from '../src/ui/SelectMenu'
import { EmptyState, LoadFailed } from '../src/ui/states'
import { TabBar } from '../src/ui/Tabs'
import { Cards, Rows } from './galleryLists'

const wish = new URLSearchParams(location.search)
applyLook({
  theme: wish.get('theme') ?? 'ambrel-grey',
  reduceMotion: wish.has('still'),
  highContrast: wish.has('contrast'),
})
applyAccent(wish.get('accent'))

const sample = `# Release notes
Now with **faster** chunks and a [link](https://example.org).

## Changes
- Mobs no longer *swim* in lava
- \`--quiet\` is quiet

> Back up your worlds first.

\`\`\`json
{ "view_distance": 12, "name": "Overworld" }
\`\`\`

| Mod | Version |
|---|---|
| Lantern | 2.1 |
| Harvest | 0.9 |
`

const views = { controls: Controls, rows: Rows, cards: Cards }

function Gallery() {
  const [tab, setTab] = useState<keyof typeof views>('controls')
  const Shown = views[tab]
  return (
    <main className="h-full bg-ink-900">
      <Shown
        tabs={
          <TabBar
            id="gallery"
            value={tab}
            onChange={setTab}
            tabs={[{ id: 'controls', label: 'Controls' }, { id: 'rows', label: 'Rows', count: 500 }, { id: 'cards', label: 'Cards', count: 5000 }]}
          />
        }
      />
      <ToastStack />
      <TooltipLayer />
    </main>
  )
}

function Controls({ tabs }: { tabs: ReactNode }) {
  const [on, setOn] = useState(true)
  const [text, setText] = useState('Skyblock evenings')
  const [number, setNumber] = useState<number | null>(854)
  const [choice, setChoice] = useState('fabric')
  const [memory, setMemory] = useState([6144, 1024] as [number, number])
  const [accent, setAccent] = useState<string | null>(null)
  const [menu, setMenu] = useState<Anchor | null>(null)
  const options = ['vanilla', 'fabric', 'quilt', 'forge', 'neoforge'].map(value => ({ value, label: value }))
  return (
      <View
        title="Controls"
        subtitle="Every shared control in its states"
        lead={<BackButton title="Back" onClick={() => {}} />}
        actions={
          <>
            {tabs}
            <Button variant="primary" icon={<Plus />}>
              Main action
            </Button>
          </>
        }
      >
        <TwoColumnLayout>
          <SectionCard title="Buttons" icon={<Box />} onReset={() => {}}>
            <div className="flex flex-wrap items-center gap-2">
              <Button variant="primary">Primary</Button>
              <Button icon={<FolderOpen />}>Normal</Button>
              <Button variant="danger" icon={<Trash2 />}>
                Danger
              </Button>
              <Button variant="quiet">Quiet</Button>
              <Button onClick={() => new Promise(done => setTimeout(done, 1500))}>Async</Button>
            </div>
            <div className="flex flex-wrap items-center gap-2">
              <Button variant="primary" disabled>
                Disabled
              </Button>
              <Button disabled>Disabled</Button>
              <Button variant="primary" busy>
                Busy
              </Button>
              <Button size="sm">Small</Button>
              <Button size="lg">Large</Button>
              <IconButton icon={<Bell />} title="Icon button" onClick={() => {}} />
              <StarButton starred={on} onClick={() => setOn(!on)} />
              <KeyCap>Ctrl K</KeyCap>
            </div>
          </SectionCard>
          <SectionCard title="Fields" icon={<Package />}>
            <FormField label="Name" hint="Shown on the card.">
              <TextField value={text} onCommit={setText} placeholder="My instance" />
            </FormField>
            <div className="grid grid-cols-2 gap-3">
              <FormField label="Width">
                <NumberField value={number} onChange={setNumber} min={640} placeholder="1280" />
              </FormField>
              <FormField label="Mod loader">
                <SelectMenu value={choice} onChange={setChoice} options={options} />
              </FormField>
            </div>
            <SegmentedControl
              value={choice}
              onChange={setChoice}
              options={options.map(({ value, label }) => ({ id: value, label, disabled: value === 'forge' }))}
            />
            <ToggleRow label="Reduce motion" description="Tone down animations." checked={on} onChange={setOn} />
            <ToggleRow label="Off and disabled" checked={false} disabled onChange={() => {}} />
          </SectionCard>
          <SectionCard title="Memory" icon={<Package />}>
            <MemoryRange max={memory[0]} min={memory[1]} onChange={(...both) => setMemory(both)} />
          </SectionCard>
          <SectionCard title="Colours" icon={<Palette />}>
            <AccentPicker
              value={accent}
              onChange={color => {
                setAccent(color)
                applyAccent(color)
              }}
            />
            <div className="flex flex-wrap gap-2">
              {Object.keys(glyphs).map(id => (
                <InstanceIcon key={id} value={`builtin:${id}`} size={40} />
              ))}
            </div>
          </SectionCard>
          <SectionCard title="Reports">
            <ProgressBar percent={62} />
            <ProgressBar percent={null} />
            <Skeleton />
            <InfoRow label="Pack version" value="2.4.1" />
            <div className="flex flex-wrap gap-2">
              <Button
                onClick={() => {
                  pushToast('Installed Skyblock evenings', 'success')
                  pushToast('i/o error on /home/player/instances: no space left on the device', 'error')
                  pushToast('Version updated - it installs on next launch')
                  upsertProgressToast('a', 'Deep Dark expedition', 42, () => {})
                  upsertProgressToast('b', 'Detecting modpack…', null)
                }}
              >
                Toasts
              </Button>
              <Button onClick={event => setMenu(event.currentTarget.getBoundingClientRect())}>Menu</Button>
              <SegmentedControl
                size="sm"
                value={on ? 'grid' : 'list'}
                onChange={id => setOn(id === 'grid')}
                options={[
                  { id: 'grid', icon: <LayoutGrid />, title: 'Grid view' },
                  { id: 'list', icon: <List />, title: 'Compact view' },
                ]}
              />
            </div>
            {menu && (
              <Menu anchor={menu} onClose={() => setMenu(null)}>
                <MenuItem icon={<FolderOpen />} onClick={() => setMenu(null)}>
                  Open folder
                </MenuItem>
                <MenuItem icon={<Bell />} disabled onClick={() => {}}>
                  Not now
                </MenuItem>
                <MenuHeading>Move to folder</MenuHeading>
                <MenuItem checked onClick={() => setMenu(null)}>
                  No folder
                </MenuItem>
                <MenuItem checked={false} onClick={() => setMenu(null)}>
                  With friends
                </MenuItem>
                <MenuDivider />
                <MenuItem icon={<Trash2 />} danger onClick={() => setMenu(null)}>
                  Delete
                </MenuItem>
              </Menu>
            )}
          </SectionCard>
          <SectionCard title="Choices">
            <div className="flex flex-wrap gap-1.5">
              <Chip chosen={on} onClick={() => setOn(!on)}>
                adventure
              </Chip>
              <Chip onClick={() => {}}>quests</Chip>
              <RemovableChip text="coop" onRemove={() => {}} />
              <Badge>1.21.1</Badge>
              <Badge tone="accent">Fabric</Badge>
              <Badge tone="good">Installed</Badge>
              <Badge tone="warn">Outdated</Badge>
            </div>
            <div>
              <Checkbox checked={on} onChange={setOn} label="Shaders" description="Needs a strong graphics card." />
              <Checkbox checked="mixed" onChange={() => {}} label="Some of the maps" />
              <Checkbox checked={false} disabled onChange={() => {}} label="Not for this version" />
            </div>
          </SectionCard>
          <SectionCard title="Empty">
            <EmptyState icon={<LayoutGrid />} title="No instances yet" text="Create one, and it waits here for you.">
              <Button icon={<Plus />}>New instance</Button>
            </EmptyState>
          </SectionCard>
          <SectionCard title="Failed">
            <LoadFailed error={{ message: 'GET https://example.org/search: Could not resolve host' }} onRetry={() => {}} />
          </SectionCard>
          <SectionCard title="Markdown">
            <MarkdownText>{sample}</MarkdownText>
          </SectionCard>
        </TwoColumnLayout>
      </View>
  )
}

createRoot(document.getElementById('root')!).render(<Gallery />)
