import type { TextKey } from '../../i18n/translate'

export type Format = 'packwiz' | 'modrinth' | 'curseforge'

/** The kinds of packs, with what each has a place for. Only packwiz packs have flavours and signatures. */
export const formats: { id: Format; label: TextKey; description: TextKey; hasAuthor: boolean }[] = [
  { id: 'packwiz', label: 'instanceSettings.export.packwiz', description: 'instanceSettings.export.modal.formatPackwizDesc', hasAuthor: true },
  { id: 'modrinth', label: 'instanceSettings.export.mrpack', description: 'instanceSettings.export.modal.formatModrinthDesc', hasAuthor: false },
  { id: 'curseforge', label: 'instanceSettings.export.cfzip', description: 'instanceSettings.export.modal.formatCurseforgeDesc', hasAuthor: true },
]

export const formatOf = (id: string) => formats.find(format => format.id === id) ?? formats[0]!
