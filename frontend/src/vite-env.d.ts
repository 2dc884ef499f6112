declare const __SERVICES__: Record<'website' | 'avatar' | 'modrinthWeb' | 'curseforgeWeb' | 'logPasteName', string>
