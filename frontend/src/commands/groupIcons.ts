import { Blocks, CircleHelp, Compass, Gamepad2, Globe, PackageOpen, Rocket, Server, Settings, Shirt, UserRound, type LucideIcon } from 'lucide-react'

/** The pictures of the groups that commands are listed in. */
export const groupIcons: Readonly<Record<string, LucideIcon>> = {
  Navigate: Compass,
  Instance: Gamepad2,
  Content: Blocks,
  Modpack: PackageOpen,
  World: Globe,
  Server: Server,
  Skin: Shirt,
  Account: UserRound,
  Settings: Settings,
  Launcher: Rocket,
  Help: CircleHelp,
}
