import 'react'

declare global {
  const __SERVICES__: Record<'website' | 'avatar' | 'modrinthWeb' | 'curseforgeWeb' | 'logPasteName', string>
}
declare module 'react' {
  interface CSSProperties {
    [variable: `--${string}`]: string | number
  }
}
