import { Blocks, Camera, Globe, LayoutGrid, Play, Server, Settings, Shirt, type LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import type { TextKey } from '../i18n/translate'
import type { ViewId } from '../state/ui'
import { ContentPage, InstanceSettingsPage, InstancesPage, PlayPage, SettingsPage } from './pages'
import { ScreenshotsPage, ServersPage, SkinsPage, WorldsPage } from './placePages'

interface ViewRow {
  id: ViewId
  component: ComponentType
  needsInstance: boolean
  /** Its entry in the sidebar; a view without one is reached from another. */
  entry?: { label: TextKey; icon: LucideIcon }
}

/** Every view, in the sidebar's order. A new view is a row here and an id in state/ui.ts. */
export const viewTable: ViewRow[] = [
  {
    id: 'instances',
    component: InstancesPage,
    needsInstance: false,
    entry: { label: 'sidebar.instances', icon: LayoutGrid },
  },
  { id: 'play', component: PlayPage, needsInstance: true, entry: { label: 'sidebar.play', icon: Play } },
  { id: 'mods', component: ContentPage, needsInstance: true, entry: { label: 'sidebar.content', icon: Blocks } },
  { id: 'worlds', component: WorldsPage, needsInstance: true, entry: { label: 'sidebar.worlds', icon: Globe } },
  { id: 'servers', component: ServersPage, needsInstance: true, entry: { label: 'sidebar.servers', icon: Server } },
  { id: 'skin', component: SkinsPage, needsInstance: false, entry: { label: 'sidebar.skins', icon: Shirt } },
  { id: 'screenshots', component: ScreenshotsPage, needsInstance: true, entry: { label: 'sidebar.screenshots', icon: Camera } },
  { id: 'settings', component: SettingsPage, needsInstance: false, entry: { label: 'sidebar.settings', icon: Settings } },
  { id: 'instance-settings', component: InstanceSettingsPage, needsInstance: true },
]

export const needsInstance = (view: ViewId) => viewTable.some(row => row.id === view && row.needsInstance)
