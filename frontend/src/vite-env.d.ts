import 'react'

declare global {
  const __SERVICES__: {
    website: string
    avatar: string
    modrinthWeb: string
    curseforgeWeb: string
    curseforgeConsole: string
    githubWeb: string
    gitlabWeb: string
    packwizWiki: string
    unsupWiki: string
    logPasteName: string
    hasCurseforgeKey: boolean
    hasDiscord: boolean
    hasFeaturedPacks: boolean
  }
}
declare module 'react' {
  interface CSSProperties {
    [variable: `--${string}`]: string | number
  }
}
